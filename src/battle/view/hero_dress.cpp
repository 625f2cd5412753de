#include "battle/view/hero_dress.h"

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "config/enums/herodresstype.h"
#include "config/tables/dresshero.h"
#include "config/tables/item.h"
#include "core/resource_manager.h"

namespace {
// Pieces are named like the icon of the gear.
std::string PieceOf(const AvatarData& hero, EquipPos position) {
  const auto worn = std::ranges::find(hero.equipDatas, static_cast<std::uint32_t>(position), &EquipInfoData::curPos);
  const auto row = worn == hero.equipDatas.end() ? nullptr : GetConfigDic<ItemData>().Find(worn->equipId);
  if (!row || !IsGearSeen(hero, position)) return {};
  return "Common/Dress/Piece/" + std::string(row->iconPath.substr(row->iconPath.find('|') + 1));
}
}  // namespace

bool IsGearSeen(const AvatarData& hero, EquipPos position) {
  return std::ranges::none_of(hero.avatarSkins, [position](std::int32_t id) {
    const auto row = GetConfigDic<DressheroData>().Find(id);
    if (!row || row->modePrefab.empty()) return false;
    const auto type = static_cast<HeroDressType>(row->type);
    return type == HeroDressType::HDT_BODY || (type == HeroDressType::HDT_HEAD && position == EquipPos::Helmet);
  });
}

HeroDress::HeroDress(const AvatarData& hero)
    : helmet(PieceOf(hero, EquipPos::Helmet)), plate(PieceOf(hero, EquipPos::Chest)) {
  using enum HeroDressType;
  constexpr std::pair<HeroDressType, std::string_view HeroDress::*> kParts[] = {
      {HDT_BODY, &HeroDress::body},
      {HDT_HEAD, &HeroDress::head},
      {HDT_CHOCT, &HeroDress::cloak},
      {HDT_RUN_EFFECT, &HeroDress::runEffect},
      {HDT_DODGE_EFFECT, &HeroDress::dodgeEffect}};
  for (const std::int32_t id : hero.avatarSkins) {
    const auto row = GetConfigDic<DressheroData>().Find(id);
    if (!row) Log::Error("Not found hero dress data: {0}", id);
    for (const auto& [type, part] : kParts) {
      if (row && row->type == static_cast<int>(type)) this->*part = row->modePrefab;
    }
  }
}

void DressPieces::PutOn(Object& body, const HeroDress& dress) {
  TakeOff();
  const std::string_view worn[] = {dress.helmet, dress.head, dress.cloak, dress.plate, dress.front, dress.behind},
                         points[] = {"dressHead", "dressHead", "dressCloak", "dressChest", "", ""};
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
