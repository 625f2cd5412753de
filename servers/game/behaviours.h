#pragma once
#include <google/protobuf/message.h>

#include <functional>
#include <map>
#include <string_view>

#include "net/commands.h"
#include "net/result_codes.h"
#include "servers/game/player.h"

// What commands do to a player. A command that has no behaviour here succeeds and changes nothing; to give it one takes
// one function, in the file of its feature:
//
//   on.Command<HeroEquip>([](Player& player, const HeroEquipRequest& request, HeroEquipResponse& reply) {
//     ...
//     return SUCCESSED;
//   });
//
// It changes the player and fills the reply. The server does the rest: it tells the client what changed, and keeps it.
// With any other result, or an error, the player stays as before.
class Behaviours {
 public:
  Behaviours();

  template <class C, class Function>
  void Command(Function function) {
    list_[C::kInfo.name] = [function](Player& player, const Message& request, Message& reply) -> ErrorCodeEnum {
      return function(player, static_cast<const typename C::Request&>(request),
                      static_cast<typename C::Response&>(reply));
    };
  }

  ErrorCodeEnum Run(std::string_view command, Player& player, const google::protobuf::Message& request,
                    google::protobuf::Message& reply) const {
    const auto behaviour = list_.find(command);
    return behaviour == list_.end() ? SUCCESSED : behaviour->second(player, request, reply);
  }

 private:
  using Message = google::protobuf::Message;
  std::map<std::string_view, std::function<ErrorCodeEnum(Player&, const Message&, Message&)>> list_;
};

// The features, a file each.
void AddProfile(Behaviours& on);
void AddHeroes(Behaviours& on);
void AddRogue(Behaviours& on);
void AddTrials(Behaviours& on);

inline Behaviours::Behaviours() {
  AddProfile(*this);
  AddHeroes(*this);
  AddRogue(*this);
  AddTrials(*this);
}
