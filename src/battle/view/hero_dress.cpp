#include "battle/view/hero_dress.h"

#include <utility>

#include "base/log.h"
#include "config/tables/dresshero.h"
#include "core/resource_manager.h"

HeroDress::HeroDress(std::span<const std::int32_t> dresses) {
  using enum HeroDressType;
  constexpr std::pair<HeroDressType, std::string_view HeroDress::*> kParts[] = {
      {HDT_BODY, &HeroDress::body},
      {HDT_HEAD, &HeroDress::head},
      {HDT_CHOCT, &HeroDress::cloak},
      {HDT_RUN_EFFECT, &HeroDress::runEffect},
      {HDT_DODGE_EFFECT, &HeroDress::dodgeEffect}};
  for (const std::int32_t id : dresses) {
    const auto row = GetConfigDic<DressheroData>().Find(id);
    if (!row) Log::Error("Not found hero dress data: {0}", id);
    for (const auto& [type, part] : kParts) {
      if (row && row->type == static_cast<int>(type)) this->*part = row->modePrefab;
    }
  }
}

void DressPieces::PutOn(Object& body, const HeroDress& dress) {
  TakeOff();
  const std::string_view worn[] = {dress.head, dress.cloak, dress.front, dress.behind},
                         points[] = {"dressHead", "dressCloak", "", ""};
  for (std::size_t i = 0; i < std::size(worn); ++i) {
    const Weak<Object> point = points[i].empty() ? Weak(&body) : body.FindDeep(points[i]);
    if (worn[i].empty() || !point) continue;
    pieces_[i] = &ResourceManager::Instance().CreateNewObj(worn[i]);
    pieces_[i]->SetParent(&*point, false);
    pieces_[i]->SetLocalPosition({});
    pieces_[i]->angles = {};
  }
}

void DressPieces::TakeOff() {
  for (Weak<Object>& piece : pieces_) {
    if (piece) ResourceManager::Instance().DisposeObj(*piece);
    piece = {};
  }
}
