#include "servers/room/room_service.h"

#include <algorithm>
#include <charconv>
#include <random>
#include <utility>

#include "base/search.h"
#include "config/enums/operationcode.h"
#include "net/room/frame_exchange.h"
#include "net/room/room.h"
#include "net/room/room_line.h"

namespace {
constexpr double kFrameSeconds = 1.0 / 15;
constexpr double kMostLate = 1;        // seconds of frames that are made up for
constexpr double kHallPlaceKept = 30;  // seconds: there the others wait for him
constexpr int kMostInputs = 64;        // of one member in a frame
constexpr std::size_t kMostInputBytes = 1000;
constexpr int kFramesAPacket = 30, kFramesAMessage = 200;
constexpr std::size_t kHallFrames = 900;  // kept for those who lack one
constexpr std::int32_t kMostActors = 255;

std::string RandomKey() {
  std::random_device random;
  std::string key;
  for (int i = 0; i < 16; ++i) key += static_cast<char>(random());
  return key;
}

RoomNet::PlayerBaseProps BaseOf(const std::string& bytes) {
  RoomNet::PlayerBaseProps props;
  RoomNet::Read(bytes, props);
  return props;
}

// What members write for the room. All else is the master's word: what the team fights for, and whether time stands.
bool AreEverybodys(const google::protobuf::Map<std::string, RoomNet::Value>& changes, bool isFighting) {
  using namespace RoomNet::RoomPropConfig;
  return std::ranges::all_of(changes, [isFighting](const auto& change) {
    const auto& [key, value] = change;
    if (key == kBackToHomeMsg || key == kShowBattleResultMsg) return !isFighting;
    return key == kEnterBattleData && value.text().empty();  // nobody has to fight
  });
}

// By a member, while the master began.
bool IsCalledOff(const RoomNet::RoomMessage& room) {
  const auto battle = room.roomproperties().find(RoomNet::RoomPropConfig::kEnterBattleData);
  return battle != room.roomproperties().end() && battle->second.text().empty();
}

// From where on frames come.
void SetSeries(const auto& room, RoomNet::RoomMessage& message) {
  message.set_series(room.series.id);
  message.set_lastframe(room.next.number() - 1);
}

template <class Map>
void Merge(const Map& changes, Map& properties) {
  for (const auto& [key, value] : changes) {
    if (value.kind_case() == RoomNet::Value::KIND_NOT_SET) {
      properties.erase(key);
    } else {
      properties[key] = value;
    }
  }
}
}  // namespace

// ----- Lines -----

void RoomService::Connect(Line line) { clients_[line]; }

void RoomService::Disconnect(Line line) {
  const auto client = clients_.find(line);
  if (client == clients_.end()) return;
  const auto [isKnown, roomId, actor] = client->second;
  clients_.erase(client);
  const auto found = rooms_.find(roomId);
  if (found == rooms_.end()) return;
  Room& room = found->second;
  Member& member = room.members.at(actor);
  member.line = 0;
  if (room.isLoading) return Remove(room, actor, LeftRoomReason::Autonomy);  // nobody enters the battle later
  member.lostAt = room.nextAt;
  TellAway(room, member);
  if (room.master == actor && HasFightFor(room, member)) ChooseMaster(room);  // in the hall all can wait for him
}

void RoomService::TellAway(const Room& room, const Member& member) {
  RoomNet::RoomMessage event;
  event.set_actor(member.actor);
  event.set_reason(std::uint32_t(LeftRoomReason::Autonomy));
  TellAll(room, HasFightFor(room, member) ? EventCode::OnlineState : EventCode::Leave, std::move(event));
}

void RoomService::Receive(Line line, const RoomNet::RoomMessage& message, double now) {
  const auto client = clients_.find(line);
  if (client == clients_.end()) return;
  if (!client->second.isKnown) {
    client->second.isKnown = !message.application().empty();
    return;
  }
  const auto code = OperationCode(message.code());
  if (code == OperationCode::RaiseEvent) return TakePacket(client->second, message, now);
  RoomNet::RoomMessage answer;
  const ReturnCode result = Perform(line, message, answer, now);
  answer.set_code(message.code());
  answer.set_result(std::int32_t(result));
  send(line, answer);
  if (result != ReturnCode::Ok) return;

  if (code != OperationCode::JoinGame && code != OperationCode::RejoinGame) return;
  const Client& self = clients_.at(line);
  Room& room = rooms_.at(self.room);
  Member& member = room.members.at(self.actor);
  RoomNet::RoomMessage event;
  event.set_actor(self.actor);
  if (code == OperationCode::JoinGame || answer.islast()) {
    event.set_playerbase(member.base);
    *event.mutable_playerproperties() = member.properties.playerproperties();
    return TellAll(room, EventCode::JoinGame, std::move(event), self.actor);
  }
  event.set_isonline(true);
  TellAll(room, EventCode::OnlineState, std::move(event), self.actor);
  SendMissed(room, member, message.startframe());
}

// ----- Operations -----

ReturnCode RoomService::Perform(Line line, const RoomNet::RoomMessage& request, RoomNet::RoomMessage& answer,
                                double now) {
  Client& client = clients_.at(line);
  const auto code = OperationCode(request.code());
  const auto found = rooms_.find(client.room);
  if (code == OperationCode::Ping) return ReturnCode::Ok;
  if (code == OperationCode::GetGameList) {
    for (const RoomNet::RoomEntry& room : Rooms(request.query())) *answer.add_rooms() = room;
    return ReturnCode::Ok;
  }
  const bool isEntry =
      code == OperationCode::CreateGame || code == OperationCode::JoinGame || code == OperationCode::RejoinGame;
  if (isEntry && found != rooms_.end()) return ReturnCode::ClientHasEnterRoom;
  if (code == OperationCode::CreateGame) return Create(line, request, answer, now);
  if (code == OperationCode::JoinGame) return Join(line, request, answer);
  if (code == OperationCode::RejoinGame) return Rejoin(line, request, answer);
  if (found == rooms_.end()) return ReturnCode::NotInRoom;
  Room& room = found->second;
  if (code == OperationCode::LeaveGame) {
    const bool dissolves = room.master == client.actor && !room.isLoading && !room.isPlaying;
    dissolves ? Dissolve(room) : Remove(room, client.actor, LeftRoomReason::Autonomy);
    return ReturnCode::Ok;
  }
  return PerformInRoom(room, room.members.at(client.actor), request, answer);
}

ReturnCode RoomService::PerformInRoom(Room& room, Member& self, const RoomNet::RoomMessage& request,
                                      RoomNet::RoomMessage& answer) {
  const auto refuse = [&](ReturnCode code, const char* why) {
    answer.set_info(why);
    return code;
  };
  const bool isMaster = room.master == self.actor;
  RoomNet::RoomMessage event;
  event.set_actor(self.actor);
  switch (OperationCode(request.code())) {
    case OperationCode::SetProperties:
      if (request.isofroom() && !isMaster && !AreEverybodys(request.changes(), room.isLoading || room.isPlaying)) {
        return refuse(ReturnCode::NoPermission, "that is the master's word");
      }
      if (request.isofroom()) {
        Merge(request.changes(), *room.properties.mutable_roomproperties());
      } else {
        Merge(request.changes(), *self.properties.mutable_playerproperties());
      }
      event.set_isofroom(request.isofroom());
      *event.mutable_changes() = request.changes();
      TellAll(room, EventCode::PropertiesChanged, std::move(event), self.actor);
      return ReturnCode::Ok;
    case OperationCode::GameBaseProps:
      if (!isMaster) return refuse(ReturnCode::NoPermission, "only the master describes the room");
      room.base = request.roombase();
      event.set_roombase(room.base);
      TellAll(room, EventCode::GameBasePropsChanged, std::move(event), self.actor);
      return ReturnCode::Ok;
    case OperationCode::PlayerBaseProps:
      if (BaseOf(request.playerbase()).userId != BaseOf(self.base).userId) {
        return refuse(ReturnCode::NoPermission, "nobody becomes another player");
      }
      self.base = request.playerbase();
      event.set_playerbase(self.base);
      TellAll(room, EventCode::PlayerBasePropsChanged, std::move(event), self.actor);
      return ReturnCode::Ok;
    case OperationCode::Chat:
      event.set_chat(request.chat());
      TellAll(room, EventCode::Chat, std::move(event));
      return ReturnCode::Ok;
    case OperationCode::KickUser:
      if (!isMaster) return refuse(ReturnCode::NoPermission, "only the master kicks");
      if (!room.members.contains(request.actor())) return refuse(ReturnCode::ActorNotInRoom, "nobody has that number");
      Remove(room, request.actor(), LeftRoomReason::Kick);
      return ReturnCode::Ok;
    case OperationCode::EnterGame:
      if (!isMaster) return refuse(ReturnCode::NoPermission, "only the master begins");
      if (IsFighting(room)) return refuse(ReturnCode::InvalidOperation, "the battle is under way");
      if (IsCalledOff(room.properties)) return refuse(ReturnCode::InvalidOperation, "the battle was called off");
      RemoveAbsent(room);
      room.isLoading = true;
      room.leftMeanwhile.clear();
      for (auto& [actor, member] : room.members) member.isReady = false;
      TellAll(room, EventCode::EnterGame, std::move(event));
      return ReturnCode::Ok;
    case OperationCode::GameReady:
      self.isReady = true;
      StartIfReady(room);
      return ReturnCode::Ok;
    case OperationCode::EndGame:
      if (!isMaster) return refuse(ReturnCode::NoPermission, "only the master ends");
      if (!room.isPlaying) return ReturnCode::Ok;  // two heard at once that all have ended
      for (const auto& [actor, member] : room.members) {
        if (member.line) SendFrames(room.series, member.line, member.lastFrame + 1);
      }
      Restart(room, false);
      SetSeries(room, event);
      TellAll(room, EventCode::EndGame, std::move(event));
      return ReturnCode::Ok;
    default:
      return refuse(ReturnCode::UnknownOperation, "there is no such operation");
  }
}

// ----- The way into a room -----

RoomService::Member& RoomService::Admit(Room& room, std::int32_t actor, Line line,
                                        const RoomNet::RoomMessage& request) {
  Member& member = room.members[actor];
  member.actor = actor;
  member.line = line;
  member.key = RandomKey();
  member.heardAt = room.nextAt;
  member.series = room.series.id;
  member.lastFrame = room.next.number() - 1;
  member.base = request.playerbase();
  *member.properties.mutable_playerproperties() = request.playerproperties();
  clients_.at(line).room = room.id;
  clients_.at(line).actor = actor;
  return member;
}

void RoomService::Describe(const Room& room, const Member& self, RoomNet::RoomMessage& answer) const {
  answer.set_room(std::to_string(room.id));
  answer.set_roombase(room.base);
  *answer.mutable_roomproperties() = room.properties.roomproperties();
  answer.set_actor(self.actor);
  answer.set_master(room.master);
  answer.set_key(self.key);
  SetSeries(room, answer);
  for (const auto& [actor, member] : room.members) {
    if (!member.line && !HasFightFor(room, member)) continue;
    RoomNet::Member& entry = *answer.add_members();
    entry.set_actor(actor);
    entry.set_playerbase(member.base);
    entry.set_isonline(member.line != 0);
    *entry.mutable_playerproperties() = member.properties.playerproperties();
  }
}

ReturnCode RoomService::Create(Line line, const RoomNet::RoomMessage& request, RoomNet::RoomMessage& answer,
                               double now) {
  Room& room = rooms_[++lastRoom_];
  room.id = lastRoom_;
  room.base = request.roombase();
  *room.properties.mutable_roomproperties() = request.roomproperties();
  room.master = 1;
  room.nextAt = now;
  Restart(room, false);
  Describe(room, Admit(room, 1, line, request), answer);
  return ReturnCode::Ok;
}

ReturnCode RoomService::Join(Line line, const RoomNet::RoomMessage& request, RoomNet::RoomMessage& answer) {
  std::uint64_t id = 0;
  std::from_chars(request.room().data(), request.room().data() + request.room().size(), id);
  const auto found = rooms_.find(id);
  if (found == rooms_.end()) return ReturnCode::NotExistRoom;
  Room& room = found->second;
  // Nobody can catch up with a battle from its begin.
  if (IsFighting(room)) return ReturnCode::InvalidOperation;
  const std::uint64_t user = BaseOf(request.playerbase()).userId;
  const auto isSame = [&](const auto& entry) { return BaseOf(entry.second.base).userId == user; };
  const auto same = std::ranges::find_if(room.members, isSame);
  if (same != room.members.end() && same->second.line) return ReturnCode::ClientHasEnterRoom;
  if (same != room.members.end()) return TakeUp(room, same->second, line, request, answer);
  RoomNet::RoomBaseProps base;
  RoomNet::Read(room.base, base);
  const std::int32_t last = room.members.rbegin()->first;
  if (room.members.size() >= base.maxPlayerNum || last >= kMostActors) return ReturnCode::RoomIsFull;
  Describe(room, Admit(room, last + 1, line, request), answer);
  return ReturnCode::Ok;
}

ReturnCode RoomService::Rejoin(Line line, const RoomNet::RoomMessage& request, RoomNet::RoomMessage& answer) {
  std::uint64_t id = 0;
  std::from_chars(request.room().data(), request.room().data() + request.room().size(), id);
  const auto found = rooms_.find(id);
  if (found == rooms_.end()) return ReturnCode::NotExistRoom;
  Room& room = found->second;
  const auto member = room.members.find(request.actor());
  if (member == room.members.end()) return ReturnCode::ActorNotInRoom;
  return TakeUp(room, member->second, line, request, answer);
}

ReturnCode RoomService::TakeUp(Room& room, Member& self, Line line, const RoomNet::RoomMessage& request,
                               RoomNet::RoomMessage& answer) {
  if (self.key != request.key()) return ReturnCode::NoPermission;
  if (self.line) {  // the old one isn't known to be dead yet
    const Line old = std::exchange(self.line, 0);
    clients_.at(old).room = 0;
    if (!HasFightFor(room, self)) TellAway(room, self);
  }
  self.line = line;
  self.heardAt = room.nextAt;
  clients_.at(line).room = room.id;
  clients_.at(line).actor = self.actor;
  if (!HasFightFor(room, self)) {  // the hall goes on from here
    Merge(request.playerproperties(), *self.properties.mutable_playerproperties());
    answer.set_islast(true);
    self.lastFrame = room.next.number() - 1;
    self.lastInput = 0;
  }
  Describe(room, self, answer);
  return ReturnCode::Ok;
}

void RoomService::SendMissed(const Room& room, Member& self, std::int64_t first) {
  const bool isOver = MissedEnd(room, self);
  SendFrames(isOver ? room.last : room.series, self.line, first);
  self.lastFrame = room.next.number() - 1;
  if (!isOver) return;
  RoomNet::RoomMessage end;
  end.set_isevent(true);
  end.set_code(std::uint32_t(EventCode::EndGame));
  SetSeries(room, end);
  send(self.line, end);
}

// ----- Members -----

bool RoomService::IsFighting(const Room& room) {
  const auto missedEnd = [&](const auto& entry) { return MissedEnd(room, entry.second); };
  return room.isLoading || room.isPlaying || std::ranges::any_of(room.members, missedEnd);
}

void RoomService::RemoveAbsent(Room& room) {
  std::vector<std::int32_t> absent;
  for (const auto& [actor, member] : room.members) {
    if (!member.line) absent.push_back(actor);
  }
  for (const std::int32_t actor : absent) Remove(room, actor, LeftRoomReason::Autonomy);
}

void RoomService::RemoveUser(std::uint64_t user) {
  std::vector<std::pair<std::uint64_t, std::int32_t>> places;
  for (const auto& [id, room] : rooms_) {
    for (const auto& [actor, member] : room.members) {
      if (BaseOf(member.base).userId == user) places.emplace_back(id, actor);
    }
  }
  for (const auto& [id, actor] : places) Remove(rooms_.at(id), actor, LeftRoomReason::Kick);
}

void RoomService::Remove(Room& room, std::int32_t actor, LeftRoomReason reason) {
  RoomNet::RoomMessage event;
  event.set_actor(actor);
  event.set_reason(std::uint32_t(reason));
  // Who leaves by themselves has an answer; who is kicked hears it like the others.
  TellAll(room, EventCode::Leave, std::move(event), reason == LeftRoomReason::Kick ? 0 : actor);
  if (const Line line = room.members.at(actor).line) clients_.at(line).room = 0;
  room.members.erase(actor);
  if (room.members.empty()) {
    rooms_.erase(room.id);
    return;
  }
  room.next.add_left(actor);
  if (room.isLoading) room.leftMeanwhile.push_back(actor);
  if (room.master == actor) ChooseMaster(room);
  StartIfReady(room);
}

// Its master has left; who only lost the line is followed by another. For those who missed the end of a battle it
// stays.
void RoomService::Dissolve(Room& room) {
  TellAll(room, EventCode::Dismiss, {}, room.master);
  std::erase_if(room.members, [&](const auto& entry) {
    const Line line = entry.second.line;
    if (line) clients_.at(line).room = 0;
    return line != 0 || !HasFightFor(room, entry.second);
  });
  room.members.empty() ? void(rooms_.erase(room.id)) : ChooseMaster(room);
}

// The next in number who is there.
void RoomService::ChooseMaster(Room& room) {
  const auto isThere = [](const auto& entry) { return entry.second.line != 0; };
  auto next = std::find_if(room.members.upper_bound(room.master), room.members.end(), isThere);
  if (next == room.members.end()) next = std::ranges::find_if(room.members, isThere);
  if (next == room.members.end()) next = room.members.begin();
  if (next->first == room.master) return;
  room.master = next->first;
  RoomNet::RoomMessage event;
  event.set_actor(room.master);
  event.set_master(room.master);
  TellAll(room, EventCode::TransferMaster, std::move(event));
}

void RoomService::StartIfReady(Room& room) {
  const auto isWaitedFor = [](const auto& entry) { return entry.second.line && !entry.second.isReady; };
  const auto isReady = [](const auto& entry) { return entry.second.isReady; };
  if (!room.isLoading || std::ranges::any_of(room.members, isWaitedFor) || !std::ranges::any_of(room.members, isReady))
    return;
  Restart(room, true);
  room.next.mutable_left()->Assign(room.leftMeanwhile.begin(), room.leftMeanwhile.end());
  RoomNet::RoomMessage start;
  SetSeries(room, start);
  TellAll(room, EventCode::StartGame, std::move(start));
}

// ----- Frames -----

void RoomService::Restart(Room& room, bool isPlaying) {
  room.isLoading = false;
  room.isPlaying = isPlaying;
  room.last = std::exchange(room.series, {.id = room.series.id + 1});
  room.next.Clear();
  room.next.set_number(1);
  for (auto& [actor, member] : room.members) member.lastFrame = member.lastInput = 0;
}

void RoomService::CloseFrame(Room& room) {
  const std::int64_t number = room.next.number();
  room.series.frames.push_back(std::move(room.next));
  if (!room.isPlaying && room.series.frames.size() > kHallFrames) room.series.frames.pop_front();
  room.next = {};
  room.next.set_number(number + 1);
}

void RoomService::TakePacket(const Client& client, const RoomNet::RoomMessage& packet, double now) {
  const auto found = rooms_.find(client.room);
  if (found == rooms_.end()) return;
  Room& room = found->second;
  Member& self = room.members.at(client.actor);
  self.heardAt = now;
  if (packet.series() != room.series.id) return;
  self.series = packet.series();
  self.lastFrame = std::clamp(packet.lastframe(), self.lastFrame, room.next.number() - 1);
  const auto isOwn = [&](const RoomNet::Input& input) { return input.actor() == self.actor; };
  for (const RoomNet::Input& sent : packet.inputs()) {
    if (sent.number() != self.lastInput + 1) continue;
    if (std::ranges::count_if(room.next.inputs(), isOwn) >= kMostInputs) return;  // they come again
    ++self.lastInput;
    if (sent.ByteSizeLong() > kMostInputBytes) continue;
    RoomNet::Input& input = *room.next.add_inputs();
    input = sent;
    input.set_actor(self.actor);
  }
}

void RoomService::SendUnconfirmed(const Room& room) {
  RoomNet::RoomMessage packet;
  packet.set_isevent(true);
  packet.set_code(std::uint32_t(EventCode::SyncFrame));
  packet.set_series(room.series.id);
  for (const auto& [actor, member] : room.members) {
    packet.clear_frames();
    if (!member.line) continue;
    const auto& frames = room.series.frames;
    auto frame = std::ranges::lower_bound(frames, member.lastFrame + 1, {}, &RoomNet::Frame::number);
    const auto fits = [&] { return packet.frames_size() == 0 || FitsIn(packet, *frame); };
    for (; frame != frames.end() && packet.frames_size() < kFramesAPacket && fits(); ++frame) {
      *packet.add_frames() = *frame;
    }
    if (packet.frames_size() > 0) sendUnreliably(member.line, packet);
  }
}

void RoomService::SendFrames(const Series& series, Line line, std::int64_t first) {
  RoomNet::RoomMessage message;
  message.set_isevent(true);
  message.set_code(std::uint32_t(EventCode::RejoinFrame));
  message.set_series(series.id);
  const auto begin = std::ranges::lower_bound(series.frames, first, {}, &RoomNet::Frame::number);
  for (auto frame = begin; frame != series.frames.end(); ++frame) {
    *message.add_frames() = *frame;
    if (message.frames_size() < kFramesAMessage || std::next(frame) == series.frames.end()) continue;
    send(line, message);
    message.clear_frames();
  }
  message.set_islast(true);
  send(line, message);
}

void RoomService::Step(double now) {
  std::vector<std::pair<std::uint64_t, std::int32_t>> gone;
  std::vector<Line> dead;
  for (auto& [id, room] : rooms_) {
    room.nextAt = std::max(room.nextAt, now - kMostLate);
    const bool isDue = room.nextAt <= now;
    for (; room.nextAt <= now; room.nextAt += kFrameSeconds / 2) {
      if (std::exchange(room.isHalfway, !room.isHalfway)) CloseFrame(room);
    }
    if (isDue) SendUnconfirmed(room);
    for (const auto& [actor, member] : room.members) {
      const double isKeptFor = HasFightFor(room, member) ? kSecondsAPlaceIsKept : kHallPlaceKept;
      if (!member.line && member.lostAt + isKeptFor < now) gone.emplace_back(id, actor);
      if (member.line && member.heardAt + kSecondsOfSilence < now) dead.push_back(member.line);
    }
  }
  for (const Line line : dead) {
    Disconnect(line);
    drop(line);
  }
  for (const auto& [id, actor] : gone) Remove(rooms_.at(id), actor, LeftRoomReason::Autonomy);
}

void RoomService::TellAll(const Room& room, EventCode code, RoomNet::RoomMessage event, std::int32_t except) {
  event.set_isevent(true);
  event.set_code(std::uint32_t(code));
  for (const auto& [actor, member] : room.members) {
    if (member.line && actor != except) send(member.line, event);
  }
}

std::vector<RoomNet::RoomEntry> RoomService::Rooms(std::string_view query) const {
  std::vector<RoomNet::RoomEntry> list;
  for (const auto& [id, room] : rooms_) {
    const auto isThere = [](const auto& entry) { return entry.second.line != 0; };
    if (IsFighting(room) || std::ranges::none_of(room.members, isThere)) continue;
    RoomNet::RoomBaseProps base;
    RoomNet::Read(room.base, base);
    if (!HasInAnyCase(base.name, query)) continue;
    RoomNet::RoomEntry& entry = list.emplace_back();
    entry.set_room(std::to_string(id));
    entry.set_roombase(room.base);
    *entry.mutable_roomproperties() = room.properties.roomproperties();
    entry.set_playercount(std::uint32_t(room.members.size()));
    for (const auto& [actor, member] : room.members) entry.add_players(member.base);
    const auto master = room.members.find(room.master);
    if (master != room.members.end()) entry.set_mastername(BaseOf(master->second.base).nickName);
  }
  return list;
}
