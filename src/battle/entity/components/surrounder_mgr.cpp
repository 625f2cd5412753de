#include "battle/entity/components/surrounder_mgr.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/bullet/base_surrounder.h"
#include "battle/entity/avatar.h"

SurrounderMgr::SurrounderMgr(Avatar& owner) : owner_(owner) {}
SurrounderMgr::~SurrounderMgr() = default;

void SurrounderMgr::AddSurrounder(Counted<BaseSurrounder> surrounder) {
  surrounders_.push_back(surrounder);
  ResetSurroundAngle(surrounder->GetSurroundKeyword());
}

int SurrounderMgr::GetSurrounderCount(const Keywords& keyword) const {
  return int(std::count_if(surrounders_.begin(), surrounders_.end(), [&](const Counted<BaseSurrounder>& surrounder) {
    return surrounder->GetSurroundKeyword() == keyword;
  }));
}

void SurrounderMgr::Update() {
  for (std::size_t i = 0; i < surrounders_.size(); ++i) {
    const Counted<BaseSurrounder> surrounder = surrounders_[i];
    surrounder->Update();
  }
  List<Counted<BaseSurrounder>> dead;
  std::erase_if(surrounders_, [&](const Counted<BaseSurrounder>& surrounder) {
    if (!surrounder->IsDead()) return false;
    dead.push_back(surrounder);
    return true;
  });
  List<Keywords> keywords;  // each ring closes its gaps once
  for (const auto& surrounder : dead) {
    const Keywords keyword = surrounder->GetSurroundKeyword();
    if (std::find(keywords.begin(), keywords.end(), keyword) == keywords.end()) keywords.push_back(keyword);
    Release(*surrounder);
  }
  for (const Keywords& keyword : keywords) ResetSurroundAngle(keyword);
}

void SurrounderMgr::ResetSurroundAngle(const Keywords& keyword) {
  const Fixed step = Fixed(360) / GetSurrounderCount(keyword);
  int place = 0;
  for (const auto& surrounder : surrounders_) {
    if (surrounder->IsDead() || surrounder->GetSurroundKeyword() != keyword) continue;
    surrounder->SetupStartAngle(step * place++, kRight2, owner_.GetPosition());
  }
}

void SurrounderMgr::Dispose() {
  const List<Counted<BaseSurrounder>> all = std::move(surrounders_);
  surrounders_.clear();
  for (const auto& surrounder : all) {
    surrounder->RunDeadLogic();
    Release(*surrounder);
  }
}

void SurrounderMgr::Release(BaseSurrounder& surrounder) {
  surrounder.Dispose();
  owner_.battle.Show(EntityRemoved{surrounder.entityId});
}
