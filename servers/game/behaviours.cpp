#include "servers/game/behaviours.h"

#include <stdexcept>
#include <string>
#include <utility>

#include "net/commands/shop.h"

Behaviours::Behaviours() {
  for (const Feature* feature = Feature::first_; feature; feature = feature->next_) feature->add_(*this);
}

void Behaviours::Add(std::string_view command, Behaviour behaviour) {
  if (!list_.emplace(command, std::move(behaviour)).second) {
    throw std::logic_error("two features answer " + std::string(command));
  }
}

void Behaviours::GrantPaid(std::string_view command, Caller& caller, int row, NotifyRechargeResponse& reply) const {
  const auto grant = paid_.find(command);
  if (grant == paid_.end()) throw std::logic_error("nobody says what a paid " + std::string(command) + " brings");
  grant->second(caller, row, reply);
}

void Behaviours::Delete(Caller& caller) const {
  for (const Change& change : deleted_) change(caller);
}

ErrorCodeEnum Behaviours::Run(std::string_view command, Caller& caller, const Message& request, Message& reply) const {
  const auto apply = [&](const std::vector<Change>& changes) {
    for (const Change& change : changes) change(caller);
  };
  const std::uint64_t last = caller.player.servertime();
  caller.player.set_servertime(caller.now);
  if (WeekOf(last) != WeekOf(caller.now)) apply(newWeek_);
  if (DayOf(last) != DayOf(caller.now)) apply(newDay_);
  apply(always_);
  const auto behaviour = list_.find(command);
  const ErrorCodeEnum result = behaviour == list_.end() ? SUCCESSED : behaviour->second(caller, request, reply);
  if (result == SUCCESSED) apply(always_);
  return result;
}
