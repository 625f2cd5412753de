#include "player/models/battle_pass.h"

#include "net/messages/session.pb.h"
#include "net/messages/shop.pb.h"

BattlePassInfo::BattlePassInfo(const Messages::EnterPlaceResponse& login) : isOpen(login.isbattlepassopen()) {}

BattlePassInfo::BattlePassInfo(const Messages::BattlePassGetInfoResponse& reply)
    : isOpen(reply.isopen()),
      seasonTplId(static_cast<int>(reply.seasonid())),
      seasonEndTime(reply.seasonendtime()),
      passLv(reply.level()),
      passExp(reply.exp()),
      payPlayer(reply.ispay()),
      payGain(reply.paygain()),
      payDayGain(reply.dailyfreegain()),
      taskRedPoint(reply.tasksign()),
      levelFreeList(reply.levelfreelist().begin(), reply.levelfreelist().end()),
      levelPayList(reply.levelpaylist().begin(), reply.levelpaylist().end()) {}
