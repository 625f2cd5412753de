#include "net/room/frame_exchange.h"

#include <algorithm>
#include <utility>

#include "config/enums/gameoperatecode.h"
#include "config/enums/operationcode.h"

namespace {
// Seconds between two packets: with something new, and without. A little less than 2 and 4 rendered frames.
constexpr float kSoon = 0.03f, kLate = 0.063f;
}  // namespace

void FrameExchange::Begin(std::uint32_t series, std::int64_t lastFrame) {
  series_ = series;
  lastFrame_ = lastFrame;
  open_.clear();
  lastInput_ = lastSent_ = 0;
}

void FrameExchange::Add(RoomNet::Input input) {
  // Of a stick's moves only the last one counts. Without a line they would pile up.
  const auto isMove = [](const RoomNet::Input& of) { return of.code() == int(GameOperateCode::GOC_JOYSTICK_MOVE); };
  const bool replaces =
      lastInput_ > lastSent_ && !open_.empty() && isMove(input) && isMove(open_.back());  // that one hasn't gone out
  if (replaces) open_.pop_back();
  input.set_number(replaces ? lastInput_ : ++lastInput_);
  open_.push_back(std::move(input));
}

std::vector<RoomNet::Input> FrameExchange::TakeOpen() {
  lastSent_ = lastInput_;
  return std::exchange(open_, {});
}

std::optional<RoomNet::RoomMessage> FrameExchange::NextPacket(float seconds) {
  sincePacket_ += seconds;
  if (sincePacket_ < (lastInput_ > lastSent_ ? kSoon : kLate)) return std::nullopt;
  sincePacket_ = 0;
  RoomNet::RoomMessage packet;
  packet.set_code(std::uint32_t(OperationCode::RaiseEvent));
  packet.set_series(series_);
  packet.set_lastframe(lastFrame_);
  for (const RoomNet::Input& input : open_) {
    if (packet.inputs_size() > 0 && !FitsIn(packet, input)) break;
    *packet.add_inputs() = input;
    lastSent_ = std::max(lastSent_, input.number());
  }
  return packet;
}

RoomNet::Frames FrameExchange::Take(const RoomNet::RoomMessage& packet, int actor) {
  RoomNet::Frames fresh;
  if (packet.series() != series_) return fresh;
  for (const RoomNet::Frame& frame : packet.frames()) {
    if (frame.number() != lastFrame_ + 1) continue;
    ++lastFrame_;
    for (const RoomNet::Input& input : frame.inputs()) {
      if (input.actor() == actor) std::erase_if(open_, [&](const auto& own) { return own.number() <= input.number(); });
    }
    *fresh.Add() = frame;
  }
  return fresh;
}
