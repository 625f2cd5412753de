#include "net/room/room_client.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "base/guard.h"
#include "base/log.h"
#include "base/text.h"
#include "config/enums/eventcode.h"
#include "net/messages/room_line.pb.h"

namespace {
constexpr const char* kApplication = "Game";
constexpr float kSecondsAnAttempt = 5;
constexpr std::int64_t kMaxPingValue = 3000;  // milliseconds: so often the server is asked, and no answer takes longer

std::uint64_t RoomIdOf(const std::string& text) {
  std::uint64_t id = 0;
  std::from_chars(text.data(), text.data() + text.size(), id);
  return id;
}
}  // namespace

RoomListener::RoomListener() : RoomListener(RoomClient::Instance()) {}
RoomListener::RoomListener(RoomClient& client) : client_(client) { client.listeners_.push_back(this); }
RoomListener::~RoomListener() { std::ranges::replace(client_.listeners_, this, nullptr); }

RoomClient::RoomClient(std::unique_ptr<RoomLine> line) : line_(std::move(line)) { self_.isLocal = true; }

// Listeners may come and go while one is called.
template <class... Parameters, class... Arguments>
void RoomClient::Tell(void (RoomListener::*method)(Parameters...), const Arguments&... arguments) {
  ++calls_;
  for (std::size_t i = 0, count = listeners_.size(); i < count; ++i) {
    Guard("a listener to the room server", [&] {
      if (listeners_[i]) (listeners_[i]->*method)(arguments...);
    });
  }
  if (--calls_ == 0) std::erase(listeners_, nullptr);
}

const RoomNet::Player& RoomClient::LocalPlayer() const {
  const RoomNet::Player* member = room_ ? room_->Find(self_.actorNumber) : nullptr;
  return member ? *member : self_;
}

// ----- The line -----

bool RoomClient::Connect(std::string host, std::uint16_t port, RoomNet::PlayerBaseProps self) {
  room_.reset();
  host_ = std::move(host);
  port_ = port;
  self_ = {.baseProps = std::move(self), .isLocal = true, .properties = std::move(self_.properties)};
  return Reconnect();
}

bool RoomClient::Reconnect() {
  if (!line_->Connect(host_, port_)) return false;
  state_ = State::Connecting;
  silence_ = 0;
  return true;
}

void RoomClient::Disconnect() {
  if (state_ == State::Disconnected && room_) {  // it waited for the line to come back
    LeaveLocally();
    return Tell(&RoomListener::OnDisconnected, RoomNet::DisconnectReason::ClientDisconnect);
  }
  if (state_ == State::PeerCreated || state_ == State::Disconnecting || state_ == State::Disconnected) return;
  if (reportPing) reportPing(pings_ ? allPings_ / pings_ : 0);
  pings_ = allPings_ = 0;
  if (InRoom()) Send(OperationCode::LeaveGame, Needs::Room, {});  // else the others would wait for him
  if (std::exchange(state_, State::Disconnecting) != State::Connecting) return line_->Disconnect();
  line_->Drop();
  OnLineDisconnected();
}

// The server answers pings, and in a room it sends frames.
void RoomClient::EndIfSilent() {
  if (state_ == State::PeerCreated || state_ == State::Disconnected) return;
  if (silence_ < (state_ == State::Connecting ? kSecondsAnAttempt : kSecondsOfSilence)) return;
  line_->Drop();
  OnLineDisconnected();
}

void RoomClient::OnLineConnected() {
  if (state_ != State::Connecting) return;
  RoomNet::RoomMessage hello;
  hello.set_application(kApplication);
  line_->Send(hello);
  state_ = State::Connected;
  silence_ = 0;
  Tell(&RoomListener::OnConnected);
  if (state_ == State::Connected && room_) RejoinGame();
}

void RoomClient::OnLineDisconnected() {
  const State before = std::exchange(state_, State::Disconnected);
  const bool isAskedFor = before == State::Disconnecting || before == State::Leaving;
  if (isAskedFor) LeaveLocally();
  pingSentAt_.reset();
  if (room_ && before != State::Joined) return;  // he isn't back yet, and nobody thought so
  Tell(&RoomListener::OnDisconnected,
       isAskedFor ? RoomNet::DisconnectReason::ClientDisconnect : RoomNet::DisconnectReason::ConnectTimeout);
}

// The server keeps the place for a while. One that takes nobody in isn't called all the time.
void RoomClient::ReturnToRoom(float seconds) {
  if (!room_ || InRoom()) return;
  away_ += seconds;
  if (state_ != State::Disconnected) return;
  if (away_ >= kSecondsAPlaceIsKept) return Disconnect();
  if (away_ >= callsAgain_ && Reconnect()) callsAgain_ = away_ + kSecondsAnAttempt;
}

void RoomClient::Update(float seconds) {
  clock_ += seconds;
  sincePing_ += seconds;
  if (sincePing_ * 1000 >= float(kMaxPingValue)) {
    sincePing_ = 0;
    SendPing();
  }
  if (InRoom()) {
    if (const auto packet = frames_.NextPacket(seconds)) line_->SendUnreliably(*packet);
  }
  silence_ += seconds;
  line_->Service(*this);
  EndIfSilent();
  ReturnToRoom(seconds);
}

void RoomClient::SendPing() {
  if (!IsConnectedAndReady() || pingSentAt_) ping_ = kMaxPingValue;  // the last one is lost
  if (!IsConnectedAndReady()) return;
  pingSentAt_ = clock_;
  RoomNet::RoomMessage ping;
  ping.set_code(std::uint32_t(OperationCode::Ping));
  line_->Send(ping);
}

void RoomClient::OnPong() {
  if (!pingSentAt_) return;
  ping_ = std::int64_t((clock_ - *pingSentAt_) * 1000);
  pingSentAt_.reset();
  ++pings_;
  allPings_ += ping_;
  if (!InRoom()) return;
  RoomNet::PlayerBaseProps props = LocalPlayer().baseProps;
  props.ping = ping_;
  SetOwnBaseProps(props);
}

// ----- Operations -----

bool RoomClient::Send(OperationCode code, Needs needs, RoomNet::RoomMessage message) {
  if (needs == Needs::Room ? !InRoom() : state_ != State::Connected) {
    Log::Error("Operation {0} not called because client is not connected or not ready yet, client state: {1}", code,
               state_);
    return false;
  }
  message.set_code(std::uint32_t(code));
  line_->Send(message);
  return true;
}

bool RoomClient::CreateRoom(const RoomNet::RoomBaseProps& baseProps, const RoomNet::Properties& properties) {
  RoomNet::RoomMessage message;
  message.set_playerbase(Write(self_.baseProps));
  Write(self_.properties, *message.mutable_playerproperties());
  message.set_roombase(Write(baseProps));
  Write(properties, *message.mutable_roomproperties());
  if (!Send(OperationCode::CreateGame, Needs::Connection, std::move(message))) return false;
  state_ = State::Joining;
  return true;
}

bool RoomClient::JoinRoom(std::uint64_t roomId) {
  RoomNet::RoomMessage message;
  message.set_playerbase(Write(self_.baseProps));
  Write(self_.properties, *message.mutable_playerproperties());
  message.set_room(std::to_string(roomId));
  message.set_key(key_);  // he may have a place there
  if (!Send(OperationCode::JoinGame, Needs::Connection, std::move(message))) return false;
  state_ = State::Joining;
  return true;
}

bool RoomClient::RejoinGame() {
  if (!room_) return false;
  RoomNet::RoomMessage message;
  message.set_playerbase(Write(LocalPlayer().baseProps));
  message.set_room(std::to_string(room_->roomId));
  message.set_actor(self_.actorNumber);
  message.set_key(key_);
  message.set_startframe(frames_.lastFrame() + 1);
  if (!Send(OperationCode::RejoinGame, Needs::Connection, std::move(message))) return false;
  state_ = State::Joining;
  return true;
}

bool RoomClient::LeaveRoom() {
  if (!Send(OperationCode::LeaveGame, Needs::Room, {})) return false;
  state_ = State::Leaving;
  return true;
}

bool RoomClient::KickUser(int actor) {
  RoomNet::RoomMessage message;
  message.set_actor(actor);
  return Send(OperationCode::KickUser, Needs::Room, std::move(message));
}

bool RoomClient::SetRoomProperties(const RoomNet::Properties& changes) {
  if (changes.empty()) return false;
  RoomNet::RoomMessage message;
  message.set_isofroom(true);
  Write(changes, *message.mutable_changes());
  if (!Send(OperationCode::SetProperties, Needs::Room, std::move(message))) return false;
  room_->properties.Merge(changes);
  Tell(&RoomListener::OnRoomPropertiesUpdate, changes);
  return true;
}

bool RoomClient::ToggleRoomProperty(std::string_view key) {
  const bool isSet = room_ && room_->properties.Number(key) == 1;
  return SetRoomProperties({{std::string(key), std::int32_t(isSet ? 0 : 1)}});
}

bool RoomClient::SetOwnProperties(const RoomNet::Properties& changes) {
  if (changes.empty()) return false;
  if (!InRoom()) {
    self_.properties.Merge(changes);
    return true;
  }
  RoomNet::RoomMessage message;
  message.set_actor(self_.actorNumber);
  Write(changes, *message.mutable_changes());
  if (!Send(OperationCode::SetProperties, Needs::Room, std::move(message))) return false;
  RoomNet::Player& self = *room_->Find(self_.actorNumber);
  self.properties.Merge(changes);
  Tell(&RoomListener::OnPlayerPropertiesUpdate, self, changes);
  return true;
}

bool RoomClient::SetRoomBaseProps(const RoomNet::RoomBaseProps& props) {
  if (!IsMaster()) return false;
  RoomNet::RoomMessage message;
  message.set_roombase(Write(props));
  if (!Send(OperationCode::GameBaseProps, Needs::Room, std::move(message))) return false;
  room_->baseProps = props;
  Tell(&RoomListener::OnRoomBasePropsUpdate);
  return true;
}

bool RoomClient::SetOwnBaseProps(const RoomNet::PlayerBaseProps& props) {
  if (props.nickName.empty() || props.userId == 0) return false;
  self_.baseProps = props;
  if (!InRoom()) return true;
  RoomNet::RoomMessage message;
  message.set_actor(self_.actorNumber);
  message.set_playerbase(Write(props));
  if (!Send(OperationCode::PlayerBaseProps, Needs::Room, std::move(message))) return false;
  RoomNet::Player& self = *room_->Find(self_.actorNumber);
  self.baseProps = props;
  Tell(&RoomListener::OnPlayerBasePropsUpdate, self);
  return true;
}

bool RoomClient::SendRoomChat(std::string_view text) {
  RoomNet::RoomMessage message;
  message.set_chat(std::string(text));
  return Send(OperationCode::Chat, Needs::Room, std::move(message));
}

bool RoomClient::EnterGame() { return InRoom() && Send(OperationCode::EnterGame, Needs::Room, {}); }
bool RoomClient::GameReady() { return InRoom() && Send(OperationCode::GameReady, Needs::Room, {}); }
bool RoomClient::EndGame() { return InRoom() && Send(OperationCode::EndGame, Needs::Room, {}); }

bool RoomClient::SendInput(RoomNet::Input input) {
  if (!room_) return false;
  frames_.Add(std::move(input));
  return true;
}

// ----- Answers -----

void RoomClient::OnMessage(const RoomNet::RoomMessage& message) {
  silence_ = 0;
  message.isevent() ? OnEvent(message) : OnAnswer(message);
}

void RoomClient::OnAnswer(const RoomNet::RoomMessage& answer) {
  const auto code = OperationCode(answer.code());
  const auto result = ReturnCode(answer.result());
  const bool isOk = result == ReturnCode::Ok;
  if (!isOk) Log::Error("The room server refused operation {0}: {1} ({2})", code, answer.info(), result);
  const auto enter = [&](auto done, auto failed) {
    if (state_ != State::Joining) return;  // he has hung up meanwhile
    if (isOk) {
      EnterRoom(answer);
      Tell(done);
      if (code == OperationCode::RejoinGame && answer.islast()) GreetMembers();
      return;
    }
    Tell(failed, result, answer.info());
    Disconnect();
  };
  switch (code) {
    case OperationCode::CreateGame:
      return enter(&RoomListener::OnCreatedRoom, &RoomListener::OnCreateRoomFailed);
    case OperationCode::JoinGame:
      return enter(&RoomListener::OnJoinedRoom, &RoomListener::OnJoinRoomFailed);
    case OperationCode::RejoinGame:
      return enter(&RoomListener::OnRejoinedRoom, &RoomListener::OnRejoinRoomFailed);
    case OperationCode::LeaveGame:
      if (!isOk || state_ != State::Leaving) return;
      LeaveLocally();
      state_ = State::Connected;
      return Tell(&RoomListener::OnLeftRoom);
    case OperationCode::Ping:
      return OnPong();
    default:
      return;
  }
}

void RoomClient::EnterRoom(const RoomNet::RoomMessage& answer) {
  RoomNet::Room& room = room_.emplace();
  room.roomId = RoomIdOf(answer.room());
  room.masterId = answer.master();
  room.properties = RoomNet::Read(answer.roomproperties());
  RoomNet::Read(answer.roombase(), room.baseProps);
  for (const RoomNet::Member& member : answer.members()) {
    RoomNet::Player& player = room.players[member.actor()];
    player.actorNumber = member.actor();
    player.isOnline = member.isonline();
    player.properties = RoomNet::Read(member.playerproperties());
    RoomNet::Read(member.playerbase(), player.baseProps);
  }
  self_.actorNumber = answer.actor();
  RoomNet::Player& self = room.players[self_.actorNumber];
  self.actorNumber = self_.actorNumber;
  self.isLocal = true;
  key_ = answer.key();
  const bool hasMissed = OperationCode(answer.code()) == OperationCode::RejoinGame && !answer.islast();
  if (!hasMissed) frames_.Begin(answer.series(), answer.lastframe());
  state_ = State::Joined;
  away_ = callsAgain_ = 0;
  if (!pingSentAt_) sincePing_ = kMaxPingValue;  // the others see at once how good this line is
}

// In the hall they had left for whoever was away from it, as he had for them.
void RoomClient::GreetMembers() {
  const std::map<std::int32_t, RoomNet::Player> members = room_->players;
  for (const auto& [actor, player] : members) {
    if (!player.isLocal) Tell(&RoomListener::OnPlayerEnterRoom, player);
  }
}

void RoomClient::LeaveLocally() {
  room_.reset();
  self_.actorNumber = -1;
  self_.properties.clear();
}

// ----- Events -----

void RoomClient::OnEvent(const RoomNet::RoomMessage& event) {
  if (!room_) return;
  RoomNet::Player* player = room_->Find(event.actor());
  switch (EventCode(event.code())) {
    case EventCode::JoinGame: {
      RoomNet::Player& joined = room_->players[event.actor()];
      joined.actorNumber = event.actor();
      joined.isOnline = true;
      joined.properties.Merge(RoomNet::Read(event.playerproperties()));
      RoomNet::Read(event.playerbase(), joined.baseProps);
      return Tell(&RoomListener::OnPlayerEnterRoom, joined);
    }
    case EventCode::Leave:
      return OnLeave(event);
    case EventCode::PropertiesChanged: {
      const RoomNet::Properties changes = RoomNet::Read(event.changes());
      if (event.isofroom()) {
        room_->properties.Merge(changes);
        return Tell(&RoomListener::OnRoomPropertiesUpdate, changes);
      }
      if (!player) return;
      player->properties.Merge(changes);
      return Tell(&RoomListener::OnPlayerPropertiesUpdate, *player, changes);
    }
    case EventCode::GameBasePropsChanged:
      RoomNet::Read(event.roombase(), room_->baseProps);
      return Tell(&RoomListener::OnRoomBasePropsUpdate);
    case EventCode::PlayerBasePropsChanged:
      if (!player) return;
      RoomNet::Read(event.playerbase(), player->baseProps);
      return Tell(&RoomListener::OnPlayerBasePropsUpdate, *player);
    case EventCode::Dismiss:
      LeaveLocally();
      state_ = State::Connected;
      return Tell(&RoomListener::OnDismissRoom);
    case EventCode::EnterGame:
      if (InRoom()) Tell(&RoomListener::OnEnterGame);  // who is about to leave isn't there any more
      return;
    case EventCode::StartGame:
      frames_.Begin(event.series(), event.lastframe());
      return Tell(&RoomListener::OnStartGame);
    case EventCode::EndGame:
      frames_.Begin(event.series(), event.lastframe());
      return Tell(&RoomListener::OnEndGame);
    case EventCode::SyncFrame:
    case EventCode::RejoinFrame:
      return TakeFrames(event);
    case EventCode::Chat:
      if (player) Tell(&RoomListener::OnPlayerChat, *player, event.chat());
      return;
    case EventCode::OnlineState:
      if (!player) return;
      player->isOnline = event.isonline();
      return Tell(&RoomListener::OnOnlineState, *player, event.isonline());
    case EventCode::TransferMaster:
      room_->masterId = event.master();
      return Tell(&RoomListener::OnTransferMaster, room_->masterId);
    default:
      return;
  }
}

void RoomClient::TakeFrames(const RoomNet::RoomMessage& message) {
  const RoomNet::Frames fresh = frames_.Take(message, self_.actorNumber);
  if (!fresh.empty() || message.islast()) Tell(&RoomListener::OnFrames, fresh, message.islast());
}

void RoomClient::OnLeave(const RoomNet::RoomMessage& event) {
  const auto found = room_->players.find(event.actor());
  if (found == room_->players.end()) return;
  const RoomNet::Player player = found->second;  // whoever hears it may still look
  if (player.isLocal) {
    LeaveLocally();
    state_ = State::Connected;
  } else {
    room_->players.erase(found);
  }
  Tell(&RoomListener::OnPlayerLeftRoom, player, LeftRoomReason(event.reason()));
}
