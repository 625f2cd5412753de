#include "player/models/wild_boss.h"

#include <algorithm>

#include "config/tables/mainrogue.h"
#include "net/messages/session.pb.h"

WildBossModel::WildBossModel(const Messages::EnterPlaceResponse& login) {
  if (!login.wildbosslist().empty()) Read(login.wildbosslist(0));
}

void WildBossModel::Update(const Messages::PlayerAttrUpdate& update) {
  if (initialized && !update.wildbosslist().empty()) Read(update.wildbosslist(0));
}

void WildBossModel::Read(const Messages::WildBoss& record) {
  initialized = true;
  grade = static_cast<int>(record.grade());
  progress = static_cast<int>(record.progress());
  bossIdList.assign(record.bossidlist().begin(), record.bossidlist().end());
}

int WildBossModel::maxProgress() const {
  const auto row = GetConfigDic<MainrogueData>().Find(grade);
  return row ? row->wildBossValue : 0;
}
