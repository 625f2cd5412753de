#include "ui/lobby/lobby_new_view.h"

#include <algorithm>
#include <cmath>

#include "base/messages/moneytopmsg.h"
#include "battle/battle.h"
#include "battle/entity/components/buff_mgr.h"
#include "battle/entity/hero.h"
#include "battle/mode/hall_logic.h"
#include "config/arguments.h"
#include "config/marks/bindaccount.h"
#include "config/tables/guideinfo.h"
#include "config/tables/guideshow.h"
#include "config/tables/hallskin.h"
#include "config/tables/scheduletips.h"
#include "config/text_reference.h"
#include "config/texts/lobby.h"
#include "core/common/screens/deletecancelpopview.h"
#include "core/common/screens/guidenewfeaturesview.h"
#include "core/common/screens/playerinfopopview.h"
#include "core/common/screens/showboardview.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "net/room/room_client.h"
#include "player/models/entry_popups.h"
#include "player/models/guide_data.h"
#include "player/models/trial_info.h"
#include "player/rules/fight_value.h"
#include "player/rules/functions.h"
#include "player/rules/show_board.h"
#include "player/user_info_manager.h"
#include "session/hall.h"
#include "session/sdk_interface.h"
#include "ui/framework/back_button.h"
#include "ui/framework/view_manager.h"
#include "ui/lobby/player_news.h"
#include "ui/rewards/reward_light.h"
#include "ui/rogue/resume_run.h"

namespace {
using Look = EntranceButton::Look;

// Where the large button leads as long as no house is entered.
constexpr auto kExpedition = LobbyBuildingType::LBT_TRAINING;
constexpr float kActionSize = 230, kHandSize = 142, kSmallSize = 92, kSmallStep = 128;
constexpr int kFoldedColumns = 7;
constexpr Vec2f kFoldedCell{208, 147};  // five rows fit
constexpr float kFoldedMargin = 24;
constexpr float kEdge = 82;               // of the display to the middle of the first small button
constexpr float kNewsStep = 150;          // they have long names
constexpr float kBelowRow = 256;          // from the upper edge: the buttons there have ended
constexpr Vec2f kActionPlace{-160, 165};  // its middle, from the lower right corner

constexpr Entrance kMenu{.name = "menu", .icon = "Ui|menu", .place = Entrance::Place::Right};

bool IsInTeam() { return RoomClient::Exists() && RoomClient::Instance().InRoom(); }

// A circle around a point, counted from a corner of the parent.
Area Around(Vec2f corner, Vec2f middle, float size) { return {corner, corner, {0.5f, 0.5f}, middle, {size, size}}; }
}  // namespace

REGISTER_COMPONENT(LobbyNewView);

void LobbyNewView::OnCreate() {
  UiPart::OnCreate();
  controls->hero = [this] { return hall_ ? hall_->GetPlayer() : nullptr; };
  controls->input = [this](BattleInput input) { OnControls(std::move(input)); };
  controls.Hide();
  training.Hide();
  nextFeature.Hide();
  AddEntrances();
  houseName.GetObject().SetAsLastSibling();  // upon the offers
  houseName.Hide();
  AddFolded();
  Fold(true);
}

void LobbyNewView::OnStart() {
  hall_ = GetApp().scenes.FindComponent<Hall>();
  Tell(MoneyTopMsg::ShowMoneyNodes{.money = &kLobbyMoney});
  GetObject().Add<ResumeRunQuestion>();
  ConnectStick();
  ReturnFromBattle();
  PlayerNews::ShowRise();
}

void LobbyNewView::ConnectStick() {
  stick->onJoystickEnter = [this] {
    Fold(true);
    hall_->Input({.kind = InputKind::kStickEnter});
  };
  stick->onJoystickExit = [this] { hall_->Input({.kind = InputKind::kStickExit}); };
  stick->onJoystickMove = [this](Vec2f way, float) {
    hall_->Input({.kind = InputKind::kStickMove, .direction = {Fixed(way.x), Fixed(way.y)}});
  };
}

void LobbyNewView::AddEntrance(Object& parent, const Entrance& entrance, Look look, const Area& area) {
  EntranceButton& button = EntranceButton::Build(parent, entrance, look, area.size.x);
  button.GetObject().area = area;
  entrances_.push_back(&button);
}

// The most used stand around the large button, where the right thumb reaches them, the small ones below who the player
// is and what they have.
void LobbyNewView::AddEntrances() {
  constexpr float kReach = 285, kFirst = 82, kStep = 37;  // degrees
  hand_ = &GetObject().NewChild("hand");
  offers_ = &GetObject().NewChild("offers");
  hand_->area = offers_->area = Area::Fill();
  AddEntrance(*hand_, *EntranceOf(kExpedition), Look::Gold, Around({1, 0}, kActionPlace, kActionSize));
  action_ = entrances_.back();
  action_->staysThere = true;
  AddEntrance(GetObject(), kMenu, Look::Quiet, Around({1, 1}, {}, kSmallSize));
  menu_ = entrances_.back();
  menu_->GetObject().Get<ButtonWidget>()->onClick = [this](const PointerEvent& event) {
    if (!event.isSecond) Fold(folded_->ActiveSelf());
  };
  float angle = kFirst;
  for (const Entrance& entrance : Entrances()) {
    if (entrance.place == Entrance::Place::Hand) {
      const Vec2f middle = kActionPlace + Placement::At({}, angle).right * kReach;
      AddEntrance(*hand_, entrance, Look::Round, Around({1, 0}, middle, kHandSize));
      angle += kStep;
    } else if (entrance.place == Entrance::Place::Left) {
      AddEntrance(GetObject(), entrance, Look::Quiet, Around({0, 1}, {}, kSmallSize));
    } else if (entrance.place == Entrance::Place::Right || entrance.place == Entrance::Place::News) {
      Object& parent = entrance.place == Entrance::Place::News ? *offers_ : GetObject();
      AddEntrance(parent, entrance, Look::Quiet, Around({1, 1}, {}, kSmallSize));
    }
  }
}

void LobbyNewView::AddFolded() {
  folded_ = &Kit::AddPanel(GetObject(), "folded");
  const auto add = [this](const Entrance& entrance) {
    AddEntrance(*folded_, entrance, Look::Quiet, Around({0, 1}, {}, kSmallSize));
    entrances_.back()->GetObject().Find("Text")->area.size.x = kFoldedCell.x - 6;
    return entrances_.back();
  };
  for (const Entrance& entrance : Entrances()) {
    if (entrance.place == Entrance::Place::More) add(entrance);
  }
  const std::vector<Weak<EntranceButton>> buttons = entrances_;
  for (const Weak<EntranceButton>& button : buttons) {
    const Entrance& entrance = button->entrance();
    if (entrance.place == Entrance::Place::More || &entrance == &kMenu) continue;
    const bool isThere = std::ranges::any_of(Entrances(), [&](const Entrance& other) {
      return other.place == Entrance::Place::More && other.view == entrance.view && other.open == entrance.open;
    });
    places_.push_back({button, isThere ? Weak<EntranceButton>() : add(entrance)});
  }
  folded_->Add<UiBackButtonNode>().backTargetObj = &menu_->GetObject();
}

bool LobbyNewView::HasOwnButton(const Entrance& folded) const {
  return std::ranges::any_of(entrances_, [&](const Weak<EntranceButton>& each) {
    const Entrance& own = each->entrance();
    return !IsFolded(*each) && each->GetObject().ActiveSelf() && own.view == folded.view && own.open == folded.open;
  });
}

float LobbyNewView::NewsBegin() const {
  const auto isRight = [this](const Weak<EntranceButton>& each) {
    return each->entrance().place == Entrance::Place::Right && each->isHere && !IsFolded(*each);
  };
  return -kEdge - kSmallStep * static_cast<float>(std::ranges::count_if(entrances_, isRight)) - 16;
}

// What is new stands in one row, between who the player is and the small buttons.
void LobbyNewView::ChoosePlaces() {
  const auto choose = [](const Places& places, bool isOut) {
    places.own->isHere = isOut;
    if (places.folded) places.folded->isHere = !isOut;
  };
  const auto isNews = [](const Places& places) { return places.own->entrance().place == Entrance::Place::News; };
  for (const Places& places : places_) {
    if (!isNews(places)) choose(places, places.own->entrance().IsOut());
  }
  const Area& plateArea = plate.GetObject().area;
  const float plateEnd = plateArea.position.x + plateArea.size.x + kNewsStep / 2;
  int room = static_cast<int>((GetObject().Size().x + NewsBegin() - plateEnd) / kNewsStep) + 1;
  for (const Places& places : places_) {
    const Entrance& entrance = places.own->entrance();
    if (isNews(places)) choose(places, entrance.IsOut() && (!entrance.IsOffered() || room-- > 0));
  }
}

void LobbyNewView::Arrange() {
  constexpr float kRow = -166;
  const float newsBegin = NewsBegin();
  int left = 0, right = 0, news = 0, folded = 0;
  for (const Weak<EntranceButton>& button : entrances_) {
    if (!button->GetObject().ActiveSelf() || button->staysThere) continue;
    Vec2f& place = button->GetObject().area.position;
    if (IsFolded(*button)) {
      const Vec2f cell{static_cast<float>(folded % kFoldedColumns) + 0.5f,
                       static_cast<float>(folded / kFoldedColumns) + 0.5f};
      place = {kFoldedMargin + cell.x * kFoldedCell.x, -kFoldedMargin - cell.y * kFoldedCell.y + 10};
      ++folded;
    } else if (button->entrance().place == Entrance::Place::Left) {
      place = {92, -236 - kSmallStep * static_cast<float>(left++)};
    } else if (button->entrance().place == Entrance::Place::Right) {
      place = {-kEdge - kSmallStep * static_cast<float>(right++), kRow};
    } else if (button->entrance().place == Entrance::Place::News) {
      place = {newsBegin - kNewsStep * static_cast<float>(news++), kRow};
    }
  }
  const int rows = (folded + kFoldedColumns - 1) / kFoldedColumns;
  folded_->area = Area::At({1, 1}, {-30, -250},
                           Vec2f{kFoldedColumns, static_cast<float>(rows)} * kFoldedCell + Vec2f{2, 3} * kFoldedMargin);
}

void LobbyNewView::GreetNewcomers() {
  constexpr float kSeconds = 1.6f;
  const std::string key = Format("HallEntrances{0}", User().playerInfo.id);
  Preferences& preferences = GetApp().preferences;
  const std::string before = preferences.GetText(key);
  std::string now;
  for (const Places& places : places_) {
    const Entrance& entrance = places.own->entrance();
    if (!entrance.IsOut()) continue;
    now += Format("{0},", entrance.name);
    const bool isNew = !before.empty() && before.find(Format("{0},", entrance.name)) == std::string::npos;
    if (!isNew || !places.own->GetObject().Active()) continue;
    PopIn(places.own->GetObject());
    Object& glow = Kit::AddDrawing(places.own->GetObject(), "newcomer", "glow", Area::Fill(-60));
    glow.SetAsFirstSibling();
    GetApp().tweens.Play(FadeTo(*glow.Get<ImageWidget>(), 0, kSeconds).OnDone([&glow] { glow.Destroy(); }));
  }
  if (now != before) preferences.SetText(key, now);
}

void LobbyNewView::Fold(bool isFolded) {
  folded_->SetActive(!isFolded);
  hand_->SetActive(isFolded && !isFighting_);
  for (const Weak<EntranceButton>& entrance : entrances_) {  // the panel would cut their notes in half
    if (!IsFolded(*entrance)) entrance->GetObject().Find("note")->SetActive(isFolded);
  }
}

void LobbyNewView::Renew() {
  const UserInfoManager& player = User();
  head.Set(player.OwnUserInfo(), [this](const UserInfo&) { Open<Screens::PlayerInfoPopView>(); });
  playerName.Set(player.playerInfo.name);
  level.Set("LV." + std::to_string(player.guardianData.guardianLevel));
  fightValue.Set(Format(Lang::Lobby::FightScore.Get(), OwnFightValue()));
  headMark.Show(HasNewHead() || player.RedTip(Marks::BindAccount));
  vipLevel.Set(std::to_string(player.playerInfo.vipLevel));
  ChoosePlaces();
  for (const Weak<EntranceButton>& entrance : entrances_) entrance->Refresh();
  menu_->ShowMark(std::ranges::any_of(entrances_, [this](const Weak<EntranceButton>& entrance) {
    return IsFolded(*entrance) && entrance->IsMarked() && !HasOwnButton(entrance->entrance());
  }));
  Arrange();
  RefreshNextFeature();
  RefreshSchedule();
}

// What the day still has for the player, one thing at a time.
void LobbyNewView::RefreshSchedule() {
  const auto order = [](const ScheduleTipsInfo& info) {
    const auto row = GetConfigDic<ScheduletipsData>().Find(info.tplId);
    return std::tuple(!row, info.status, row ? row->sort : 0);
  };
  const std::vector<ScheduleTipsInfo>& all = User().scheduleTipsInfos;
  const auto next = std::ranges::min_element(all, {}, order);
  const bool isDue = next != all.end() && next->status == ScheduleTipsInfo::Status::Ing;
  const auto row = isDue ? GetConfigDic<ScheduletipsData>().Find(next->tplId) : nullptr;
  schedule.Show(row && !isFighting_);
  if (!row) return;
  scheduleName.Set(Utility::GetLangValueByLine(row->name));
  scheduleIcon.Set(GetApp().assets.LoadSprite(row->icon));
}

void LobbyNewView::Tick() {
  for (const Weak<EntranceButton>& entrance : entrances_) entrance->ShowNote();
}

void LobbyNewView::OnLobbyOnTop() {
  if (std::exchange(isReviewDue_, false)) SdkInterface::Instance().AppCommit();
}

// The first feature of the list that is still closed, and what it waits for.
void LobbyNewView::RefreshNextFeature() {
  constexpr int kByStage = 1, kByLevel = 2;
  const int level = User().guardianData.guardianLevel;
  const GuideshowData* next = nullptr;
  for (const GuideshowData& row : GetConfigDic<GuideshowData>()) {
    if (IsReached(row.unlockArg) && level >= row.unlockLv) continue;
    next = &row;
    break;
  }
  const auto info = next ? GetConfigDic<GuideinfoData>().Find(next->guideShowId) : nullptr;
  nextFeature.Show(info && !isFighting_);
  if (!info) return;
  nextInfo_ = info->id;
  nextIcon.Set(GetApp().assets.LoadSprite(info->icon));
  nextName.Set(Utility::GetLangValueByLine(info->name));
  const MainLine stage = MainLinePosition(next->unlockArg);
  if (next->showTextType == kByLevel) nextNeeds.Set(Format(Lang::Lobby::UnlockAtLevel.Get(), next->unlockLv));
  if (next->showTextType == kByStage)
    nextNeeds.Set(Format(Lang::Lobby::UnlockAtExpedition.Get(), stage.grade, stage.stage));
}

void LobbyNewView::ShowNextFeature() { OpenScreen(Screens::GuideNewFeaturesView{.guide = nextInfo_}); }

void LobbyNewView::OnLateFrame() {
  // A page of the lobby covers it; what would look out around its edges only disturbs.
  const bool isCovered = IsCovered();
  const bool isHidden = GetApp().preferences.GetInt("HideUiSwitch") != 0;  // it still takes touches then
  GetObject().GetOrAdd<CanvasGroup>().alpha = isCovered || isHidden ? 0.f : 1.f;
  if (isCovered && stick.Shown()) hall_->Input({.kind = InputKind::kStickExit});  // nobody walks on unseen
  const ViewManager& views = *GetObject().GetInParents<ViewManager>();
  const View* front = views.GetView(views.currentView());
  if (folded_->ActiveSelf() && front && front->HasCome()) Fold(true);  // the way was chosen
  if (!IsOnTop()) opening_.Stop();                                     // the player was faster
  stick.Show(!isCovered && !isFighting_);
  if (isFighting_) {
    for (Widget* button : std::initializer_list<Widget*>{&controls->fire, &controls->dodge, &controls->firstSkill,
                                                         &controls->secondSkill, &controls->servant, &controls->reload,
                                                         &controls->weapon}) {
      button->GetObject().GetOrAdd<CanvasGroup>().alpha = IsInTeam() ? 0.35f : 1;
    }
  }
  ShowHouse();
  ShowTraining();
}

// ----- Training -----

void LobbyNewView::SwitchControls() {
  isFighting_ = !isFighting_;
  hall_->Input({.kind = InputKind::kStickExit});
  controls.Show(isFighting_);
  controls.GetObject().GetOrAdd<UiBackButtonNode>().backTargetObj = &convert.GetObject();
  convertIcon.Set(GetApp().assets.LoadSprite(isFighting_ ? "Ui|close" : "Ui|aim"));
  for (Widget* own :
       std::initializer_list<Widget*>{&plate, &head, &levelBack, &level, &playerName, &fightValue, &vip}) {
    own->Show(!isFighting_);
  }
  Fold(true);
  RefreshNextFeature();
  RefreshSchedule();
}

void LobbyNewView::ShowTraining() {
  const Hero* hero = hall_->GetPlayer();
  const bool isTraining = hero && hall_->logic().IsTraining(hero->entityId);
  if (hero) training->heroId = hero->entityId;
  if (isTraining != training.Shown()) {
    training.Show(isTraining);
    // The weapons matter most here.
    const auto sprite = [this](bool isGold) {
      return GetApp().assets.LoadSprite(isGold ? "Ui|buttonRoundGold" : "Ui|buttonRound");
    };
    convert.GetObject().Get<ImageWidget>()->sprite = isTraining ? sprite(true) : GetApp().assets.LoadSprite("Ui|disc");
    action_->GetObject().Get<ImageWidget>()->sprite = sprite(!isTraining);
  }
  offers_->SetActive(!isTraining && !isFighting_);  // else they would lie over what the training shows
  const Avatar* dummy = isTraining ? hall_->logic().trainingMonster() : nullptr;
  if (dummy) training->buffs->Show(*dummy->buffMgr, dummy->battle.frameCount());
}

// Members of a team walk here together, but nobody fights.
void LobbyNewView::OnControls(BattleInput input) {
  const bool isStick = input.kind == InputKind::kStickEnter || input.kind == InputKind::kStickMove ||
                       input.kind == InputKind::kStickExit;
  if (isStick || !IsInTeam()) hall_->Input(std::move(input));
}

const Entrance* LobbyNewView::HouseEntrance() const {
  const Hall::Building* house = hall_->Entered();
  return house ? EntranceOf(LobbyBuildingType(house->row->type)) : nullptr;
}

void LobbyNewView::ShowHouse() {
  const Hall::Building* house = hall_->Entered();
  const Entrance* entrance = HouseEntrance();
  const Entrance* leadsTo = entrance ? entrance : EntranceOf(kExpedition);
  if (std::exchange(shown_, leadsTo) != leadsTo) action_->Set(*leadsTo);
  Object& plate = houseName.GetObject();
  const bool wasShown = plate.ActiveSelf();
  houseName.Show(house);
  if (!house) return;
  if (!wasShown) {
    plate.scale = {0.6f, 0.6f, 1};
    GetApp().tweens.Play(ScaleTo(plate, {1, 1, 1}, 0.18f));
  }
  houseName.SetText(Utility::GetLangValueByLine(house->row->name));
  houseLock.Show(entrance && !entrance->IsOpen());  // the training area has no way in
  const Weak<SceneCamera> camera = GetApp().scenes.FindComponent<SceneCamera>();
  plate.area.position = Interface::ScreenToLocal(GetObject(), camera->WorldToScreen(house->title->Position()));
  plate.area.position.y = std::min(plate.area.position.y, GetObject().Size().y / 2 - kBelowRow - plate.Size().y);
}

void LobbyNewView::OpenHouse() {
  opening_.Stop();
  if (const Entrance* entrance = HouseEntrance()) entrance->Open();
}

bool LobbyNewView::IsCovered() const {
  const auto pages = GetObject().GetInParents<ViewManager>()->Canvas(ViewShowType::Medium).Children();
  return std::ranges::any_of(pages, [](const Object* page) {
    const Weak<View> view = page->ActiveSelf() ? page->Get<View>() : Weak<View>();
    return view && view->HasCome();
  });
}

bool LobbyNewView::IsOnTop() const { return GetObject().GetInParents<ViewManager>()->currentView() == kNoScreen; }

// The hero was put before a house: what it offers opens when the player has seen where he is.
void LobbyNewView::OpenSoon() {
  if (!opening_.Running()) opening_ = GetApp().routines.Start(*this, OpenLater());
}

Routine LobbyNewView::OpenLater() {
  co_await Seconds(0.8f);
  if (IsOnTop()) OpenHouse();  // else the player was faster, in this very frame
}

// At most one screen opens by itself, after the login, if nothing else did and the player isn't asked about a run that
// was left. Who has just begun, or comes from a fight, is left in peace.
Routine LobbyNewView::OfferNews() {
  co_await Seconds(0.5f);
  UserInfoManager& player = User();
  if (player.accountDeleteTime != 0) co_return Open<Screens::DeleteCancelPopView>();  // whatever else goes on
  if (!MayOfferNews()) co_return;
  if (isFromBattle_ || !IsReached(Arg(GameArg::kEntryPopPosition))) co_return;
  const auto news = OwnEntryPopups().Choose();
  if (news && ViewLoadManager::Has(*news)) {
    OpenScreen(*news);
  } else if (player.guardianData.guardianLevel >= Int(Arg(GameArg::kShowBoardLevel)) &&
             !ShowBoard::IsMuted(GetApp().preferences)) {
    askedForNotices_ = GetApp().clock.realTime;
    Send<GetNotice>({}, &LobbyNewView::OnNotices, false);
  }
}

bool LobbyNewView::MayOfferNews() const { return IsOnTop() && !OwnGuides().IsInGuide() && !OwnTrials().rogueEnterData; }

// An empty board doesn't open by itself, and none does when the player has long begun something.
void LobbyNewView::OnNotices(const GetNoticeResponse& reply) {
  constexpr double kPatience = 2;  // seconds
  const bool isLate = GetApp().clock.realTime - askedForNotices_ > kPatience;
  if (!isLate && MayOfferNews() && reply.noticelist_size() > 0) Open<Screens::ShowBoardView>();
}

// The view comes nearer when the loading screen opens.
void LobbyNewView::Arrive() {
  news_ = GetApp().routines.Start(*this, OfferNews());
  GreetNewcomers();
  const Weak<SceneCamera> camera = GetApp().scenes.FindComponent<SceneCamera>();
  const float size = camera->size;
  camera->size *= 1.15f;
  GetApp().tweens.Play(
      Tween(
          *camera, [camera] { return camera->size; }, [camera](float value) { camera->size = value; }, size, 1.2f)
          .SetEase(Ease::OutCubic));
}
