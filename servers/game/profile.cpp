#include <algorithm>

#include "base/text.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "servers/game/behaviours.h"

namespace {
// The one picture, frame or dress of the list that has the id is worn, and no other.
bool WearOnly(google::protobuf::RepeatedPtrField<Messages::headPic>& list, int id) {
  if (std::ranges::find(list, id, &Messages::headPic::tplid) == list.end()) return false;
  for (Messages::headPic& picture : list) picture.set_iswear(picture.tplid() == id);
  return true;
}

// What was lent for a time. Who wore it wears the plain one again.
void TakeExpired(google::protobuf::RepeatedPtrField<Messages::headPic>& list, std::uint64_t now, GameArg plain) {
  list.erase(std::remove_if(list.begin(), list.end(),
                            [now](const auto& picture) { return picture.endtime() && picture.endtime() <= now; }),
             list.end());
  if (!Worn(list)) WearOnly(list, Int(Arg(plain)));
}
}  // namespace

static const Feature profile([](Behaviours& on) {
  on.Always([](Caller& caller) {
    TakeExpired(*caller.player.mutable_piclist(), caller.now, GameArg::kDefaultHead);
    TakeExpired(*caller.player.mutable_headframelist(), caller.now, GameArg::kDefaultHeadFrame);
  });

  on.Command<NoviceSet>([](Player& player, const NoviceSetRequest& request, NoviceSetResponse&) {
    player.set_noviceprogress(std::max(player.noviceprogress(), static_cast<std::uint32_t>(request.progress())));
    std::string& flags = *player.mutable_noviceflags();
    const auto byte = static_cast<std::size_t>(request.flagindex()) / 8;
    if (request.flagindex() < 0 || byte >= flags.size()) return ERR_PARAMS;
    flags[byte] = static_cast<char>(flags[byte] | 1 << request.flagindex() % 8);
    return SUCCESSED;
  });

  on.Command<UpdatePlayerName>([](Player& player, const UpdatePlayerNameRequest& request, UpdatePlayerNameResponse&) {
    if (Trim(request.name()).empty() || TextWidth(request.name()) > Int(Arg(GameArg::kMaxNameWidth)))
      return ERR_NAME_LEN;
    if (!PayOneOf(player, Arg(GameArg::kRenameCost))) return ERR_ITEM_INSUFFICIENT;
    player.set_name(OneLine(request.name(), Int(Arg(GameArg::kMaxNameWidth))));
    return SUCCESSED;
  });

  on.Command<HeadWear>([](Player& player, const HeadWearRequest& request, HeadWearResponse&) {
    const bool hasPicture = request.headpictplid() == 0 || WearOnly(*player.mutable_piclist(), request.headpictplid());
    const bool hasFrame =
        request.headframetplid() == 0 || WearOnly(*player.mutable_headframelist(), request.headframetplid());
    return hasPicture && hasFrame ? SUCCESSED : ERR_PIC_ID;
  });

  on.Command<DressUpdate>([](Player& player, const DressUpdateRequest& request, DressUpdateResponse&) {
    const auto& wanted = request.tplidlist();
    for (const int id : wanted) {
      if (!FindIn(player.dresslist(), &Messages::headPic::tplid, id)) return ERR_PARAMS;
    }
    for (Messages::headPic& dress : *player.mutable_dresslist()) {
      dress.set_iswear(std::ranges::find(wanted, dress.tplid()) != wanted.end());
    }
    return SUCCESSED;
  });
});
