#include "ui/equip/equip_panel.h"

#include <cstdlib>

#include "base/messages/heroviewmsg.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/iteminfo.h"
#include "core/audio_mgr.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/hero.h"
#include "net/commands/item.h"
#include "net/messages/hero.pb.h"
#include "net/messages/item.pb.h"
#include "player/battle_player.h"
#include "player/rules/equipment.h"
#include "player/rules/fight_value.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"

REGISTER_COMPONENT(EquipInfoPopPanel);

namespace {
std::string_view KindOf(const Item& piece) {
  static constexpr LangText kKinds[] = {{},
                                        Lang::HeroInfo::WeaponOne,
                                        Lang::HeroInfo::WeaponTwo,
                                        {},
                                        Lang::HeroInfo::Helmet,
                                        Lang::HeroInfo::Armour,
                                        Lang::HeroInfo::Gloves,
                                        Lang::HeroInfo::Boots,
                                        Lang::HeroInfo::Necklace,
                                        Lang::HeroInfo::Ring};
  const auto position = static_cast<std::size_t>(piece.tplConfig->equipPosType);
  return position < std::size(kKinds) ? kKinds[position].Get() : std::string_view();
}
}  // namespace

void EquipInfoPopPanel::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ClickListener>();  // a touch on it isn't one beside it
}

void EquipInfoPopPanel::ShowPanel(const AvatarData& hero, Item& piece, const EquipPanelShows& shows) {
  hero_ = hero.tplId;
  if (piece_.get() != &piece) lines->ShowStart();
  piece_ = &piece;
  const ItemData& row = *piece.tplConfig;
  const Color color = UiConfig::QualityColor(row.quality);
  glow->color = color.WithAlpha(0.18f);
  cell.Set(piece);
  name.Set(Utility::GetLangValueByLine(row.nameTextPath));
  name->color = color;
  kind.Set(row.briefTextPath.empty() ? KindOf(piece) : Utility::GetLangValueByLine(row.briefTextPath));
  info.Set(Utility::GetLangValueByLine(row.infoTextPath));
  lines.ShowPiece(piece, hero, shows.expects, shows.gain);
  ShowState(hero, shows);
  ShowButtons(hero, shows);
}

void EquipInfoPopPanel::ShowState(const AvatarData& hero, const EquipPanelShows& shows) {
  arrow.Show(shows.change);
  state->color = Kit::kAccent;
  state.Set(shows.isWorn ? Lang::ItemInfo::Wearing.Get() : std::string_view());
  if (!shows.change) return;
  const std::int64_t change = FightValueChange(BattlePlayerOf(hero), *piece_);
  arrow.Set(GetApp().assets.LoadSprite(change >= 0 ? "Ui|better" : "Ui|worse"));
  state->color = change >= 0 ? UiConfig::kGain : UiConfig::kLoss;
  state.Set(Format("      {0}{1}", change >= 0 ? "+ " : "- ", std::llabs(change)));
}

void EquipInfoPopPanel::ShowButtons(const AvatarData& hero, const EquipPanelShows& shows) {
  const bool isClosed = IsSlotClosed(*piece_), isOffered = shows.wear || shows.replace;
  const bool isTooHigh = isOffered && !isClosed && IsSlotTooLow(hero, *piece_);
  const bool hasButtons = shows.takeOff || shows.wear || shows.replace || shows.levelUp;
  limit.Set(isOffered ? WhyNotWear(hero, *piece_) : std::string());
  info.Show(shows.story && limit->text.empty());
  constexpr float kHead = 196, kWords = 84;
  const float foot = hasButtons ? 136 : 28, below = foot + (shows.story || !limit->text.empty() ? kWords : 0);
  Area& text = info.GetObject().area;
  text.position.y = limit.GetObject().area.position.y = foot + text.size.y / 2;
  lines.GetObject().area = {{0, 0}, {1, 1}, {0.5f, 0.5f}, {0, (below - kHead) / 2}, {-48, -below - kHead}};
  lock.Show(shows.lock);
  lockSign.Set(GetApp().assets.LoadSprite(piece_->isLock ? "Ui|lock" : "Ui|lockOpen"));
  takeOff.Show(shows.takeOff);
  wear.Show(shows.wear && !isClosed);
  replace.Show(shows.replace);
  levelUp.Show(shows.levelUp);
  levelUpMark.Check();
  expedition.Show(isTooHigh);
  constexpr float kAside = 150;
  wear.GetObject().area.position.x = replace.GetObject().area.position.x = isTooHigh ? kAside : 0;
}

bool EquipInfoPopPanel::CanLevelUp() const { return piece_ && Upgrades::Slot(piece_->tplConfig->equipPosType); }

// ----- What the player does with it -----

void EquipInfoPopPanel::PutOn(EquipHandleType change) {
  const AvatarData& hero = *User().playerInfo.selectAvatar();
  if (!piece_) return;
  if (IsSlotTooLow(hero, *piece_)) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::SlotLevelTip.Get());
  SendEquip(change, piece_->dataId);
}

void EquipInfoPopPanel::SendEquip(EquipHandleType change, std::uint64_t id) {
  if (!piece_) return;
  change_ = change;
  HeroEquipRequest request;
  request.set_tplid(hero_);
  Messages::Equip& equip = *request.add_equips();
  equip.set_pos(static_cast<std::uint32_t>(piece_->tplConfig->equipPosType));
  equip.set_id(id);
  Send<HeroEquip>(std::move(request), &EquipInfoPopPanel::OnEquipped);
}

void EquipInfoPopPanel::OnEquipped() {
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
  Tell(HeroViewMsg::HeroEquipHandle{.change = change_});
}

void EquipInfoPopPanel::Lock() {
  if (!piece_) return;
  EquipLockRequest request;
  request.add_idlist(piece_->dataId);
  request.set_islock(!piece_->isLock);
  Send<EquipLock>(std::move(request), &EquipInfoPopPanel::OnLocked);
}

void EquipInfoPopPanel::OnLocked() { Tell(HeroViewMsg::HeroEquipHandle{.change = EquipHandleType::Lock}); }

void EquipInfoPopPanel::LevelUp() { Tell(HeroViewMsg::HeroViewEquipLevelUp()); }
