#pragma once
#include <google/protobuf/message.h>

#include <functional>
#include <map>
#include <string_view>
#include <type_traits>

#include "net/commands.h"
#include "net/result_codes.h"
#include "servers/game/player.h"
#include "servers/game/records.h"

// What commands do to a player. A command that has no behaviour here succeeds and changes nothing; to give it one takes
// one function, in the file of its feature:
//
//   on.Command<HeroEquip>([](Player& player, const HeroEquipRequest& request, HeroEquipResponse& reply) {
//     ...
//     return SUCCESSED;
//   });
//
// It changes the player and fills the reply. The server does the rest: it tells the client what changed, and keeps it.
// What the player's state has no place for is kept in KeptRecords, which the function can take behind the player.
// With any other result, or an error, the player stays as before.
class Behaviours {
 public:
  Behaviours();

  template <class C, class Function>
  void Command(Function function) {
    using Request = typename C::Request;
    using Reply = typename C::Response;
    list_[C::kInfo.name] = [function](Player& player, KeptRecords& records, const Message& request,
                                      Message& reply) -> ErrorCodeEnum {
      if constexpr (std::is_invocable_v<Function, Player&, KeptRecords&, const Request&, Reply&>) {
        return function(player, records, static_cast<const Request&>(request), static_cast<Reply&>(reply));
      } else {
        return function(player, static_cast<const Request&>(request), static_cast<Reply&>(reply));
      }
    };
  }

  ErrorCodeEnum Run(std::string_view command, Player& player, KeptRecords& records,
                    const google::protobuf::Message& request, google::protobuf::Message& reply) const {
    const auto behaviour = list_.find(command);
    return behaviour == list_.end() ? SUCCESSED : behaviour->second(player, records, request, reply);
  }

 private:
  using Message = google::protobuf::Message;
  std::map<std::string_view, std::function<ErrorCodeEnum(Player&, KeptRecords&, const Message&, Message&)>> list_;
};

// The features, a file each.
void AddProfile(Behaviours& on);
void AddHeroes(Behaviours& on);
void AddMails(Behaviours& on);
void AddRogue(Behaviours& on);
void AddTrials(Behaviours& on);

inline Behaviours::Behaviours() {
  AddProfile(*this);
  AddHeroes(*this);
  AddMails(*this);
  AddRogue(*this);
  AddTrials(*this);
}
