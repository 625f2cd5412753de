#include "net/room/late_farewell.h"

#include <utility>

LateFarewell::LateFarewell(std::string host, std::uint16_t port, std::vector<RoomNet::RoomMessage> words, float seconds)
    : host_(std::move(host)), port_(port), words_(std::move(words)), left_(seconds) {}

bool LateFarewell::Update(float seconds) {
  left_ -= seconds;
  if (left_ <= 0) return false;
  callsIn_ -= seconds;
  if (callsIn_ <= 0 && !isSaid_) {
    callsIn_ = kSecondsAnAttempt;
    line_->Connect(host_, port_);
  }
  line_->Service(*this);
  return !isOver_;
}

void LateFarewell::OnLineConnected() {
  for (const RoomNet::RoomMessage& word : words_) line_->Send(word);
  isSaid_ = true;
  line_->Disconnect();
}
