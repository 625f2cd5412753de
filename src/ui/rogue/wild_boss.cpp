#include "ui/rogue/wild_boss.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "config/arguments.h"
#include "config/enums/guidelevelp.h"
#include "config/enums/trialtype.h"
#include "config/tables/map.h"
#include "config/text_reference.h"
#include "config/texts/chapter.h"
#include "core/common/screens/mainroguepveview.h"
#include "core/common/screens/wildbosshelppopview.h"
#include "core/common/screens/wildbossselectpopview.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "engine/ui/pointer.h"
#include "net/commands/rogue.h"
#include "net/messages/rogue.pb.h"
#include "net/room/room_client.h"
#include "player/models/wild_boss.h"
#include "player/rules/abilities.h"
#include "player/rules/functions.h"
#include "player/rules/main_rogue.h"
#include "player/user_info_manager.h"
#include "session/start_trial.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/parts/trial_row.h"
#include "ui/rewards/reward_light.h"

REGISTER_COMPONENT(WildBossPanel);

namespace {
// The world in which he lives.
std::string_view PictureOf(const MainwildbossData& boss) {
  const auto grades = MainRogue::GradesOf(boss.groupId);
  return grades.empty() ? std::string_view() : grades.front()->bigIcon;
}
}  // namespace

Ref<const MonsterData> MonsterOf(const MainwildbossData& boss) {
  const auto map = GetConfigDic<MapData>().Find(boss.mapId);
  return map ? GetConfigDic<MonsterData>().Find(IntList(map->monsterShow)[0]) : nullptr;
}

void ShowShare(Picture& fill, int part, int whole) {
  const float share = whole > 0 ? std::min(float(part) / float(whole), 1.f) : 0;
  fill.Show(share > 0);
  fill.GetObject().area = {{0, 0}, {share, 1}, {0, 0.5f}, {4, 0}, {-8, -8}};
}

// ----- On the map -----

void WildBossPanel::OnCreate() {
  UiPart::OnCreate();
  GetObject().GetOrAdd<ClickListener>().onClick = [](const PointerEvent&) {
    if (OwnWildBoss().bossIdList.empty()) return OpenScreen(Screens::WildBossHelpPopView());
    OpenScreen(Screens::WildBossSelectPopView());
  };
  rewards.GetObject().GetOrAdd<CanvasGroup>().touchable = false;  // whoever touches them means the boss
}

void WildBossPanel::InitWildBossInfo() {
  const WildBossModel& search = OwnWildBoss();
  const bool isOn = IsFunctionOpen(GuideLevelP::wildBoss) && search.initialized;
  GetObject().SetActive(isOn);
  if (!isOn) return;
  const auto boss = search.bossIdList.empty() ? nullptr : GetConfigDic<MainwildbossData>().Find(search.bossIdList[0]);
  const auto monster = boss ? MonsterOf(*boss) : nullptr;
  icon.Set(GetApp().assets.LoadSprite(monster ? std::string(monster->headIconPath) : "Ui|search"));
  name.Set((boss ? Lang::Chapter::WildBoss : Lang::Chapter::BossSearching).Get());
  name->color = boss ? Kit::kAccent : Kit::kBright;
  if (!boss) boss_ = 0;
  bar.Show(!boss);
  ShowShare(fill, search.progress, search.maxProgress());
  progress.Set(Format("{0} / {1}", search.progress, search.maxProgress()));
  rewards.Show(bool(boss));
  if (!boss) return;
  std::vector<Item> items;
  for (const int id : IntList(Arg(MainRogueArg::kWildBossRewards))) items.emplace_back(id, 0);  // how many shows later
  rewards.ShowItems(std::move(items));
  if (std::exchange(boss_, boss->id) != boss->id) PopIn(disc.GetObject());
}

// ----- The bosses that were found -----

// Those that were found, and the chosen one before his fight.
class WildBossSelectPopView final : public View {
 public:
  PanelOf<StageInfoPanel> stage{*this, "stage"};
  Text heading{*this, "heading", Lang::Chapter::BossFoundTitle};
  RowList<TrialRow> bosses{*this, "bosses", TrialRow::kHeight};
  Button search{*this, "search", Lang::Chapter::ExploreContinue, &WildBossSelectPopView::SearchOn};
  Button back{*this, "back", &WildBossSelectPopView::HideView};

  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  void Fill(TrialRow& row, const MainwildbossData& boss);
  void Choose(const MainwildbossData& boss);
  void Fight();
  void OnAllowed();
  void SearchOn();

  std::vector<const MainwildbossData*> found_;
  const MainwildbossData* chosen_ = nullptr;
};
REGISTER_VIEW(WildBossSelectPopView);

void WildBossSelectPopView::BeginShow(const Args&) {
  stage->onFight = [this] { Fight(); };
  stage->sweep.Hide();
  const auto& found = OwnWildBoss().bossIdList;
  const auto first = found.empty() ? nullptr : GetConfigDic<MainwildbossData>().Find(found.front());
  first ? Choose(*first) : HideView();
}

void WildBossSelectPopView::Renew() {
  found_.clear();
  for (const int id : OwnWildBoss().bossIdList) {
    if (const auto boss = GetConfigDic<MainwildbossData>().Find(id)) found_.push_back(&*boss);
  }
  if (std::ranges::find(found_, chosen_) == found_.end()) return HideViewSoon();
  bosses.Renew(int(found_.size()), [this](TrialRow& row, int i) { Fill(row, *found_[i]); });
}

void WildBossSelectPopView::Fill(TrialRow& row, const MainwildbossData& boss) {
  const auto map = GetConfigDic<MapData>().Find(boss.mapId);
  const auto monster = MonsterOf(boss);
  row.Show(PictureOf(boss), monster ? Utility::GetLangValueByLine(monster->nameTextPath) : "",
           map ? std::string(Utility::GetLangValueByLine(map->name)) : "", false, &boss == chosen_);
  row.onClick = [this, &boss] { Choose(boss); };
}

void WildBossSelectPopView::Choose(const MainwildbossData& boss) {
  chosen_ = &boss;
  RenewSoon();
  const auto monster = MonsterOf(boss);
  if (!monster) return;
  const std::string who = std::to_string(monster->id);
  stage->Show({.name = Utility::GetLangValueByLine(monster->nameTextPath),
               .text = Utility::GetLangValueByLine(monster->infoTextPath),
               .picture = PictureOf(boss),
               .effects = IntList(boss.mapBuff),
               .monsters = IntList(who),
               .rewards = boss.rewardShow,
               .energy = boss.apCost,
               .power = boss.rolePowerShow,
               .ability = boss.abilityParam,
               .warnFrom = boss.abilityShowParam});
}

void WildBossSelectPopView::Fight() {
  if (Refuses({{RoomClient::Instance().InRoom(), Lang::Chapter::NotInTeam}})) return;
  FightRogueWildBossRequest request;
  request.set_grade(std::uint32_t(OwnWildBoss().grade));
  request.set_bossid(std::uint32_t(chosen_->id));
  Send<FightRogueWildBoss>(std::move(request), &WildBossSelectPopView::OnAllowed);
}

void WildBossSelectPopView::OnAllowed() {
  const MainwildbossData& boss = *chosen_;
  BattleData battle;
  battle.battleType = BattleType::BT_WILD_BOSS;
  battle.battleId = boss.mapId;
  battle.trialType = int(TrialType::WildBoss);
  battle.trialTplId = boss.id;
  battle.growthAbility = int(AbilityGap(boss.abilityParam));
  StartTrial(std::move(battle), Screens::MainRoguePveView::kType);
}

void WildBossSelectPopView::SearchOn() {
  OpenScreen(Screens::WildBossHelpPopView{.comesFromBosses = true});
  HideViewSelf();
}
