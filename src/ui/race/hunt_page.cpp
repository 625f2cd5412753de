#include <algorithm>
#include <string>
#include <vector>

#include "config/rules/progress.h"
#include "config/tables/map.h"
#include "config/tables/worldhuntboss.h"
#include "config/tables/worldhuntmonster.h"
#include "config/tables/worldhuntstage.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "core/common/screens/helppopview.h"
#include "core/common/screens/worldbosshuntinfoview.h"
#include "core/common/screens/worldbosshuntrankview.h"
#include "core/common/screens/worldbosshuntrewardview.h"
#include "core/common/screens/worldbossstageinfoview.h"
#include "core/common/screens/worldbossstarrewardview.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "player/user_info_manager.h"
#include "ui/activity/activity_panel.h"
#include "ui/parts/figure.h"
#include "ui/shop/price.h"

// The world hunt's page among the activities: stages that open one after another, and the boss whom everybody hunts.

class WorldBossStageNode final : public UiPart {
 public:
  static constexpr float kHeight = 136;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture view{*this, "view"};
  Text name{*this, "name"};
  Picture stars[3]{{*this, "star1", "Ui|star"}, {*this, "star2", "Ui|star"}, {*this, "star3", "Ui|star"}};
  Text now{*this, "now", Lang::Activity::HuntStageNow};
  Picture lock{*this, "lock", "Ui|lock"};
  Button open{*this, "open", Lang::Activity::GoNow, [](WorldBossStageNode& node) { node.onOpen(); }};

  std::function<void()> onOpen;

  void InitItem(const ActivityWorldBossJson::Level& level) {
    const auto stage = GetConfigDic<WorldhuntstageData>().Find(level.stageTplId);
    const auto map = GetConfigDic<MapData>().Find(stage ? stage->mapId : 0);
    const bool isOpen = level.levelState > 0;
    GetObject().name = "hunt" + std::to_string(level.sortId);
    name.Set(Format("{0}-{1}", level.sortId, map ? Utility::GetLangValueByLine(map->name) : std::string_view()));
    view.Set(GetApp().assets.LoadSprite(stage ? stage->icon : std::string_view()));
    view->color = isOpen ? Color() : Color::Hex(0x59617d);
    name->color = isOpen ? Kit::kBright : Kit::kQuiet;
    for (std::size_t i = 0; i < std::size(stars); ++i) {
      const float light = i < level.stars.size() ? 1 : 0.3f;
      stars[i]->color = {light, light, light, 1};
      stars[i].Show(isOpen);
    }
    now.Show(level.levelState == 1);
    lock.Show(!isOpen);
    open.Show(isOpen);
  }
};
REGISTER_COMPONENT(WorldBossStageNode);

class WorldBossActivity final : public BannerPanel {
 public:
  RowList<WorldBossStageNode> stages{*this, "stages", WorldBossStageNode::kHeight};
  Picture bossCard{*this, "boss", "Ui|card"};
  Node bossPlace{*this, "boss/place"};
  ProgressBar blood{*this, "boss/blood"};
  Text bloodText{*this, "boss/bloodText"};
  Text score{*this, "boss/score"};
  Text state{*this, "boss/state"};
  Button fight{*this, "boss/fight", Lang::Activity::HuntFight, &WorldBossActivity::ShowBoss};
  Picture pricePill{*this, "boss/fight/pill", "Ui|pill"};
  Picture priceIcon{*this, "boss/fight/priceIcon"};
  Text price{*this, "boss/fight/price"};
  Button starRewards{*this, "starRewards", Lang::Activity::HuntStarRewards, &WorldBossActivity::ShowStarRewards};
  Button huntRewards{*this, "huntRewards", Lang::Activity::HuntWinRewards, &WorldBossActivity::ShowHuntRewards};
  Button ranking{*this, "ranking", Lang::Activity::HuntRankTitle, &WorldBossActivity::ShowRanks};
  Button rules{*this, "rules", "?", &WorldBossActivity::ShowRules};
  Every moment{*this, 1, &WorldBossActivity::AskWhenOver};

  void Renew() override;
  MoneyTopInfo Money() const override {  // what its fights cost
    return {{static_cast<MoneyType>(Int(Row().uiParam))}, {true}};
  }

 private:
  using Hunt = ActivityWorldBossJson;

  void ShowHunted();
  std::string TimeText() const override;
  void AskWhenOver();

  void ShowBoss() { OpenScreen(Screens::WorldBossHuntInfoView{.activity = Id()}); }
  void ShowStarRewards() { OpenScreen(Screens::WorldBossStarRewardView{.activity = Id()}); }
  void ShowHuntRewards() { OpenScreen(Screens::WorldBossHuntRewardView{.activity = Id()}); }
  void ShowRanks() { OpenScreen(Screens::WorldBossHuntRankView{.activity = Id()}); }
  void ShowRules() {
    OpenScreen(Screens::HelpPopView{.text = Utility::GetLangValueByLine(Row().activityInfo),
                                    .title = Utility::GetLangValueByLine(Row().activityName)});
  }

  Hunt hunt_;
  int shownBoss_ = 0;
  std::uint64_t askedFor_ = 0;  // the end of a state at which the server was asked what comes
};
REGISTER_COMPONENT(WorldBossActivity);

void WorldBossActivity::Renew() {
  ShowBanner(Row().activityName, Row().activityAdInfo);
  hunt_ = PageData<Hunt>();
  std::ranges::sort(hunt_.levelInfos, {}, &Hunt::Level::sortId);
  stages.Renew(int(hunt_.levelInfos.size()), [this](WorldBossStageNode& node, int i) {
    const Hunt::Level& level = hunt_.levelInfos[i];
    node.InitItem(level);
    node.onOpen = [this, stage = level.stageTplId] {
      OpenScreen(Screens::WorldBossStageInfoView{.stage = stage, .activity = Id()});
    };
  });
  const bool isHunting = hunt_.state == Hunt::kHunting;
  for (Widget* part : std::initializer_list<Widget*>{&bossPlace, &blood, &bloodText, &score, &fight})
    part->Show(isHunting);
  state.Show(!isHunting);
  state.Set((hunt_.state == Hunt::kClosed ? Lang::Activity::HuntClosedTitle : Lang::Activity::HuntLockedTitle).Get());
  huntRewards.Show(hunt_.state != Hunt::kLocked);
  ranking.Show(hunt_.state != Hunt::kLocked);
  if (isHunting) ShowHunted();
}

void WorldBossActivity::ShowHunted() {
  constexpr float kUnit = 150;  // of the boss's body, in points
  const float share = float(hunt_.bloodPercent) / 1000;
  blood->SetValueQuietly(share);
  bloodText.Set(Format("{0}.{1}%", hunt_.bloodPercent / 10, hunt_.bloodPercent % 10));
  const auto* monsters = RowOfProgress<WorldhuntmonsterData>(User().bestRun);
  score.Set(Format(Lang::Activity::HuntScore.Get(), hunt_.huntScore, monsters ? monsters->huntScore : 0));
  const auto boss = GetConfigDic<WorldhuntbossData>().Find(hunt_.bossTplId);
  if (boss) ShowPrice(SingleItem(boss->cost), priceIcon, price);
  if (std::exchange(shownBoss_, hunt_.bossTplId) == hunt_.bossTplId) return;
  bossPlace.GetObject().DestroyChildren();
  if (!boss || boss->bossPath.empty()) return;
  std::string_view placement = boss->picBossPos;
  const auto [x, y, z] = CellFields<double, 3>(NextPart(placement, '|'));
  Object& place = bossPlace.GetObject().NewChild("Boss");
  place.area.position = {float(x), float(y)};
  Figure::Add(place, boss->bossPath, kUnit * (placement.empty() ? 1 : float(Number(placement))));
}

std::string WorldBossActivity::TimeText() const {
  const auto hunt = PageData<Hunt>();
  if (hunt.state != Hunt::kHunting && hunt.state != Hunt::kLocked) return {};
  const TimeManager& time = TimeManager::Instance();
  const TimeSpan left = std::max(time.GetLeftTimeSpan(time.GetTime(std::int64_t(hunt.bossTime))), TimeSpan());
  return Format(
      (hunt.state == Hunt::kHunting ? Lang::Activity::HuntEndCountdown : Lang::Activity::HuntOpenCountdown).Get(),
      left.TotalHours(), left.Minutes(), left.Seconds());
}

// Once for each end: an answer that knows of nothing new would ask again at once.
void WorldBossActivity::AskWhenOver() {
  if (hunt_.state == Hunt::kClosed || hunt_.bossTime == askedFor_) return;
  if (TimeManager::Instance().GetCurrentTime() <= std::int64_t(hunt_.bossTime)) return;
  askedFor_ = hunt_.bossTime;
  UpdateHub();
}
