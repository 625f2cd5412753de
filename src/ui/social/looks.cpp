#include <algorithm>
#include <optional>
#include <vector>

#include "base/messages/herodressviewmsg.h"
#include "base/messages/lobbyviewmsg.h"
#include "config/arguments.h"
#include "config/tables/dressequip.h"
#include "config/tables/dresshero.h"
#include "config/tables/framehead.h"
#include "config/tables/head.h"
#include "config/tables/hero.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/lobby.h"
#include "core/common/screens/herodressview.h"
#include "core/common/time_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "net/room/room_client.h"
#include "player/battle_player.h"
#include "player/changes.h"
#include "player/hero_build.h"
#include "player/user_info_manager.h"
#include "session/team_room.h"
#include "ui/framework/lists.h"
#include "ui/parts/head_icon.h"
#include "ui/parts/hero_model.h"
#include "ui/parts/page.h"
#include "ui/parts/props_item.h"
#include "ui/parts/time_left.h"

// How the player looks to others: the head and its frame, and what the hero wears over his gear. Some of it is lent for
// a time.

namespace {
constexpr TimeLeftRow kLent[] = {{kHour, Lang::Lobby::HoursLeft, TimeLeftRow::Up},
                                 {kMinute, Lang::Lobby::MinutesLeft, TimeLeftRow::AtLeastOne}};

// What has no time in its table is kept for good.
template <class Row, class Owned>
DateTime EndOf(const Owned& each) {
  const auto row = GetConfigDic<Row>().Find(each.tplId);
  return row && row->time != 0 ? each.endTime : kNoEnd;
}
DateTime EndOf(const HeroDressData& dress) {
  return dress.isWeapon ? EndOf<DressequipData>(dress) : EndOf<DressheroData>(dress);
}
TimeSpan LeftOf(DateTime end) { return TimeManager::Instance().GetLeftTimeSpan(end); }

PlayerInfo& Player() { return User().playerInfo; }
}  // namespace

// ----- Head and frame ------------------------------------------------------------------------------------------------

class HeadCell final : public UiPart {
 public:
  HeadIcon head{*this, "head"};
  Picture chosen{*this, "chosen", "Ui|cellChosen"};
  Picture mark{*this, "mark", "Ui|dot"};
  Text timeLeft{*this, "timeLeft"};
};
REGISTER_COMPONENT(HeadCell);

// The heads and frames that the player owns. The large head shows what was chosen, until it is worn.
class HeadFramePopView final : public View {
 public:
  Text title{*this, "title", Lang::Lobby::HeadFrameTitle};
  Button back{*this, "back", &HeadFramePopView::HideView};
  HeadIcon preview{*this, "preview"};
  Button sure{*this, "sure", Lang::Lobby::UsePortrait, &HeadFramePopView::OnClickSureBtn};
  Text headsTitle{*this, "headsTitle", Lang::Lobby::Portraits};
  GridList<HeadCell> heads{*this, "heads", {136, 166}, 22};
  Text framesTitle{*this, "framesTitle", Lang::Lobby::Frames};
  GridList<HeadCell> frames{*this, "frames", {136, 166}, 22};
  Every expiry{*this, 1, &HeadFramePopView::RemoveExpired};

  void BeginShow(const Args&) override {
    shown_ = User().OwnUserInfo();
    RemoveExpired();
  }
  void Renew() override;
  void HideView() override;

 private:
  using Owned = std::vector<HeadFrameData>;
  template <class Row>
  void ShowCells(GridList<HeadCell>& list, Owned owned, std::int32_t worn, std::int32_t UserInfo::*part);
  void RemoveExpired();
  void OnClickSureBtn();
  void OnWorn(const HeadWearResponse& reply, const HeadWearRequest& request);

  UserInfo shown_;
};
REGISTER_VIEW(HeadFramePopView);

void HeadFramePopView::Renew() {
  ShowCells<HeadData>(heads, Player().headPicList, Player().headPic, &UserInfo::headPic);
  ShowCells<FrameheadData>(frames, Player().framePicList, Player().framePic, &UserInfo::framePic);
  preview.Set(shown_);
}

template <class Row>
void HeadFramePopView::ShowCells(GridList<HeadCell>& list, Owned owned, std::int32_t worn,
                                 std::int32_t UserInfo::*part) {
  const auto priority = [](const HeadFrameData& each) {
    const auto row = GetConfigDic<Row>().Find(each.tplId);
    return row ? row->priority : 0;
  };
  std::ranges::stable_sort(owned, std::ranges::greater(), priority);
  const bool isOwned = std::ranges::find(owned, shown_.*part, &HeadFrameData::tplId) != owned.end();
  if (!isOwned) shown_.*part = worn;
  const auto count = static_cast<int>(owned.size());
  list.Renew(count, [this, cells = std::move(owned), part](HeadCell& cell, int i) {
    const HeadFrameData& each = cells[i];
    UserInfo user{.headPic = shown_.headPic};
    user.*part = each.tplId;
    cell.head.Set(user, [this, part, id = each.tplId](const UserInfo&) {
      shown_.*part = id;
      RenewSoon();
    });
    cell.chosen.Show(shown_.*part == each.tplId);
    cell.mark.Show(each.isNew);
    const DateTime end = EndOf<Row>(each);
    cell.timeLeft.Set(end == kNoEnd ? std::string() : TimeLeftText(LeftOf(end), kLent));
  });
}

// What was worn gives way to the plain one.
void HeadFramePopView::RemoveExpired() {
  const auto remove = [](Owned& owned, auto endOf, std::int32_t& worn, std::int32_t& shown, GameArg plain) {
    const auto isOver = [endOf](const HeadFrameData& each) { return LeftOf(endOf(each)) <= TimeSpan(); };
    const auto owns = [&](std::int32_t id) {
      return std::ranges::find(owned, id, &HeadFrameData::tplId) != owned.end();
    };
    if (std::erase_if(owned, isOver) == 0) return false;
    if (!owns(worn)) worn = Int(Arg(plain));
    if (!owns(shown)) shown = Int(Arg(plain));
    for (HeadFrameData& each : owned) each.isWear = each.tplId == worn;
    return true;
  };
  PlayerInfo& player = Player();
  const bool lostHead = remove(player.headPicList, &EndOf<HeadData, HeadFrameData>, player.headPic, shown_.headPic,
                               GameArg::kDefaultHead);
  const bool lostFrame = remove(player.framePicList, &EndOf<FrameheadData, HeadFrameData>, player.framePic,
                                shown_.framePic, GameArg::kDefaultHeadFrame);
  if (lostHead || lostFrame) PlayerState::Changed();
}

void HeadFramePopView::OnClickSureBtn() {
  HeadWearRequest request;
  request.set_headpictplid(shown_.headPic);
  request.set_headframetplid(shown_.framePic);
  Send<HeadWear>(std::move(request), &HeadFramePopView::OnWorn);
}

void HeadFramePopView::OnWorn(const HeadWearResponse&, const HeadWearRequest& request) {
  const auto wear = [](Owned& owned, std::int32_t& worn, std::int32_t id) {
    for (HeadFrameData& each : owned) {
      each.isWear = each.tplId == id;
      if (each.isWear) worn = id;
    }
  };
  wear(Player().headPicList, Player().headPic, request.headpictplid());
  wear(Player().framePicList, Player().framePic, request.headframetplid());
  if (RoomClient::Exists() && RoomClient::Instance().InRoom()) {
    RoomClient::Instance().SetOwnBaseProps(TeamRoom::OwnBaseProps());
  }
  HideView();
}

void HeadFramePopView::HideView() {
  View::HideView();
  for (Owned* owned : {&Player().headPicList, &Player().framePicList}) {
    for (HeadFrameData& each : *owned) each.isNew = false;
  }
  PlayerState::Changed();
  Tell(LobbyViewMsg::UpdateHeadIcon());
}

// ----- Dresses -------------------------------------------------------------------------------------------------------

class DressCell final : public UiPart {
 public:
  ItemCell item{*this, "item"};
  Picture chosen{*this, "chosen", "Ui|cellChosen"};
  Picture mark{*this, "mark", "Ui|dot"};
  Text name{*this, "name"};
  Text timeLeft{*this, "timeLeft"};

  void Show(const HeroDressData& dress, bool isChosen, std::function<void()> onClick);

 private:
  std::optional<Item> shown_;
};
REGISTER_COMPONENT(DressCell);

void DressCell::Show(const HeroDressData& dress, bool isChosen, std::function<void()> onClick) {
  const std::string_view title = dress.isWeapon ? ConfigUtility::GetDressequipData(dress.tplId)->name
                                                : ConfigUtility::GetDressheroData(dress.tplId)->name;
  item->SetData({.item = &shown_.emplace(dress.tplId, 1), .showItemNum = false});
  item->onClickItem = [onClick = std::move(onClick)](Item&) { onClick(); };
  chosen.Show(isChosen);
  mark.Show(dress.isNew);
  name.Set(Utility::GetLangValueByLine(title));
  const DateTime end = EndOf(dress);
  const bool hasEnded = LeftOf(end) <= TimeSpan();  // the server will take it back
  timeLeft.Set(end == kNoEnd || hasEnded ? std::string() : TimeLeftText(LeftOf(end), kLent));
  GetObject().GetOrAdd<CanvasGroup>().alpha = hasEnded ? 0.4f : 1;
}

// The hero as he would look, and the dresses of one kind beside him.
class DressPage final : public FigurePage {
 public:
  Button reset{*this, "Stage/reset", " ", &DressPage::InitPage};
  Picture resetIcon{*this, "Stage/reset/icon", "Ui|refresh"};
  Button save{*this, "Stage/save", Lang::HeroInfo::SaveDress, &DressPage::Save};
  GridList<DressCell> dresses{*this, "Side/dresses", {164, 270}, 8};

  void OnCreate() override;
  void InitPage() override;  // what he wears now
  void Renew() override;
  void ShowTab(int tab);
  bool HasWeapon(EquipPos position) const;

  std::int32_t heroId = 0;

 private:
  AvatarData* Hero() const;
  std::vector<std::int32_t> Worn() const;
  bool HasChosen() const { return !std::ranges::is_permutation(chosen_, Worn()); }  // something else than that
  static int KindOf(const HeroDressData& dress);                                    // of one kind only one can be worn
  int KindOfTab() const;
  void ShowHero();
  void ShowList();
  void Choose(std::int32_t id);
  void Save();
  void OnSaved();

  int tab_ = 0;
  std::vector<std::int32_t> chosen_;
  AvatarData model_;  // the hero with what was chosen
  Weak<HeroModel> figure_;
};
REGISTER_COMPONENT(DressPage);

void DressPage::OnCreate() {
  FigurePage::OnCreate();
  figure_ = &stage->Figure().NewChild("Hero").Add<HeroModel>();
  dresses.emptyText = Lang::HeroInfo::NoDress;
  dresses.growth = 1.6f;
  ShowDetails(false);
}

AvatarData* DressPage::Hero() const {
  const auto hero = std::ranges::find(Player().ownHeroList, heroId, &AvatarData::tplId);
  return hero == Player().ownHeroList.end() ? Player().selectAvatar() : &*hero;
}

bool DressPage::HasWeapon(EquipPos position) const {
  return std::ranges::find(Hero()->equipDatas, static_cast<std::uint32_t>(position), &EquipInfoData::curPos) !=
         Hero()->equipDatas.end();
}

std::vector<std::int32_t> DressPage::Worn() const {
  std::vector<std::int32_t> worn = Hero()->avatarSkins;
  for (const EquipInfoData& equip : Hero()->equipDatas) {
    const auto position = static_cast<EquipPos>(equip.curPos);
    const bool isWeapon = position == EquipPos::Weapon1 || position == EquipPos::Weapon2;
    if (isWeapon && equip.skinId) worn.push_back(equip.skinId);
  }
  return worn;
}

void DressPage::InitPage() {
  chosen_ = Worn();
  RenewSoon();
}

void DressPage::ShowTab(int tab) {
  tab_ = tab;
  dresses->ShowStart();
  RenewSoon();
}

void DressPage::Renew() {
  ShowHero();
  ShowList();
  Kit::SetLook(*save, HasChosen() ? Kit::Look::Accent : Kit::Look::Normal);
}

int DressPage::KindOf(const HeroDressData& dress) {
  if (dress.isWeapon) {
    const auto row = ConfigUtility::GetDressequipData(dress.tplId);
    return row ? row->weaponID : 0;
  }
  const auto row = ConfigUtility::GetDressheroData(dress.tplId);
  return row ? row->type : 0;
}

// Weapons have a tab each, then come the four kinds for the hero.
int DressPage::KindOfTab() const {
  const auto position = static_cast<std::uint32_t>(tab_ == 0 ? EquipPos::Weapon1 : EquipPos::Weapon2);
  if (tab_ > 1) return tab_ - 1;
  const auto weapon = std::ranges::find(Hero()->equipDatas, position, &EquipInfoData::curPos);
  return weapon == Hero()->equipDatas.end() ? -1 : weapon->equipId;
}

void DressPage::ShowHero() {
  model_ = *Hero();
  model_.avatarSkins = chosen_;
  for (EquipInfoData& equip : model_.equipDatas) {
    equip.skinId = 0;
    for (const HeroDressData& dress : Player().dressDatas) {
      const bool isChosen = std::ranges::find(chosen_, dress.tplId) != chosen_.end();
      if (isChosen && dress.isWeapon && KindOf(dress) == equip.equipId) equip.skinId = dress.tplId;
    }
  }
  // One weapon is seen: that of the tab, else the first that there is, else the hero's own.
  constexpr auto kFirst = static_cast<std::uint32_t>(EquipPos::Weapon1);
  constexpr auto kSecond = static_cast<std::uint32_t>(EquipPos::Weapon2);
  if (HasWeapon(EquipPos::Weapon2) && (tab_ == 1 || !HasWeapon(EquipPos::Weapon1))) {
    std::erase_if(model_.equipDatas, [](const EquipInfoData& equip) { return equip.curPos == kFirst; });
    std::ranges::find(model_.equipDatas, kSecond, &EquipInfoData::curPos)->curPos = kFirst;
  } else if (!HasWeapon(EquipPos::Weapon1)) {
    model_.equipDatas.push_back({.equipId = ConfigUtility::GetHeroData(model_.tplId)->defaultWeapon, .curPos = kFirst});
  }
  figure_->Show(model_);
  figure_->ShowSeries(OwnBattlePlayer().servantDatas);
}

void DressPage::ShowList() {
  std::vector<HeroDressData> shown;
  for (const HeroDressData& dress : Player().dressDatas) {
    if (dress.isWeapon == (tab_ < 2) && KindOf(dress) == KindOfTab()) shown.push_back(dress);
  }
  dresses.Renew(static_cast<int>(shown.size()), [this, shown](DressCell& cell, int i) {
    const HeroDressData& dress = shown[i];
    const bool isChosen = std::ranges::find(chosen_, dress.tplId) != chosen_.end();
    cell.Show(dress, isChosen, [this, id = dress.tplId] { Choose(id); });
  });
}

void DressPage::Choose(std::int32_t id) {
  auto& owned = Player().dressDatas;
  const auto dress = std::ranges::find(owned, id, &HeroDressData::tplId);
  if (dress == owned.end() || LeftOf(EndOf(*dress)) <= TimeSpan()) return;
  const bool wasChosen = std::ranges::find(chosen_, id) != chosen_.end();
  std::erase_if(chosen_, [&](std::int32_t chosen) {
    const auto other = std::ranges::find(owned, chosen, &HeroDressData::tplId);
    return other == owned.end() || (other->isWeapon == dress->isWeapon && KindOf(*other) == KindOf(*dress));
  });
  if (!wasChosen) chosen_.push_back(id);
  HeroBuild::AddPlainDresses(chosen_);
  dress->isNew = false;
  PlayerState::Changed();
}

void DressPage::Save() {
  if (!HasChosen()) return ScreenManager::Instance().ShowTip(Lang::HeroInfo::DressUnchanged.Get());
  DressUpdateRequest request;
  for (const std::int32_t id : chosen_) {
    const bool isPlain = id == Int(Arg(GameArg::kDefaultDressBodyId)) || id == Int(Arg(GameArg::kDefaultRunEffectId));
    if (!isPlain) request.add_tplidlist(id);
  }
  Send<DressUpdate>(std::move(request), &DressPage::OnSaved);
}

void DressPage::OnSaved() {
  for (HeroDressData& dress : Player().dressDatas) {
    dress.isDressed = std::ranges::find(chosen_, dress.tplId) != chosen_.end();
  }
  HeroBuild::UpdateAvatarDressDatas(*Hero(), Player());
  Tell(HeroDressViewMsg::HeroDressUpdate());
  ScreenManager::Instance().ShowTip(Lang::HeroInfo::DressSaved.Get());
  stage->Hop();
}

// What the hero and his weapons wear over their own looks. Argument: the hero, else the one in use.
class HeroDressView final : public View {
 public:
  Button back{*this, "back", &HeroDressView::HideView};
  Text heading{*this, "heading", Lang::HeroInfo::DressOutfit};
  SideTabs tabs{*this, "tabs", &HeroDressView::OnTab};
  PanelOf<DressPage> page{*this, "page"};

  HeroDressView() { backdrop = Backdrop::Room; }
  void BeginShow(const Args& args) override;

 private:
  void OnTab(int tab) {
    const bool isMissing = tab < 2 && !page->HasWeapon(tab == 0 ? EquipPos::Weapon1 : EquipPos::Weapon2);
    if (!isMissing) page->ShowTab(tab);
  }
};
REGISTER_VIEW(HeroDressView);

void HeroDressView::BeginShow(const Args& args) {
  const Screens::HeroDressView opened = args;
  constexpr int kOutfit = 2;
  constexpr std::string_view kIcons[] = {"Ui|sword", "Ui|aim", "Ui|person", "Ui|crown", "Ui|flag", "Ui|paw"};
  page->heroId = opened.hero ? opened.hero->tplId : Player().selectAvatar()->tplId;
  page->InitPage();
  std::vector<std::string> names;
  std::vector<int> missing;
  for (int place = 0; place < 6; ++place) names.emplace_back(Lang::HeroInfo::DressWeaponOne[place]);
  if (!page->HasWeapon(EquipPos::Weapon1)) missing.push_back(0);
  if (!page->HasWeapon(EquipPos::Weapon2)) missing.push_back(1);
  tabs->InitTabGroup(names, kOutfit, missing);
  for (int i = 0; i < static_cast<int>(std::size(kIcons)); ++i) {
    tabs->GetTab(i)->SetIcon(GetApp().assets.LoadSprite(kIcons[i]));
  }
  page->SlideIn();
}
