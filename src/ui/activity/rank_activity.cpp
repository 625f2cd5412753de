#include <algorithm>

#include "config/tables/mainroguerank.h"
#include "config/text_reference.h"
#include "core/common/time_manager.h"
#include "net/messages/task.pb.h"
#include "ui/activity/activity_panel.h"
#include "ui/framework/player_row.h"
#include "ui/framework/podium.h"
#include "ui/framework/time_left.h"
#include "ui/race/rank_reward_view.h"

namespace {
ActivityRankModel& Ranking() { return UserInfoManager::Instance().activityModel.activityRankModel; }

// What a ranking counts depends on what it is about; some count nothing that is shown.
std::string ProgressText(int logicType, const ActivityRankModel::ActivityRankData& entry) {
  switch (logicType) {
    case 6:
      return Format(Lang::Activity(18).Get(), entry.Stage().grade, entry.Stage().stage);
    case 8:
    case 9:
    case 14:
      return Format(Lang::Themerace(34).Get(), entry.rankValue);
    case 19:
    case 20:
    case 21:
    case 22:
      return Format(Lang::Activity(86).Get(), entry.rankValue);
    default:
      return {};
  }
}

AvatarData LookOf(const ActivityRankGetJson& look) {
  AvatarData hero;
  hero.skinId = std::max(look.skinId, 1);
  hero.avatarSkins = look.dressList;
  EquipInfoData& weapon = hero.equipDatas.emplace_back();
  weapon.equipId = look.equipTplId;
  weapon.equipStar = look.equipStar;
  weapon.curPos = static_cast<std::uint32_t>(EquipPos::Weapon1);
  return hero;
}
}  // namespace

// What the places of the ranking bring. Argument: the group of its rows.
class RankRewardPopView final
    : public RankRewardView<MainroguerankData, ViewType::ActivityRankRewardPopView> {
 public:
  RankRewardPopView() : RankRewardView(Lang::Activity(20), Lang::Activity(21)) {}
  int OwnRank() const override {
    return Ranking().thisPlayerRank ? static_cast<int>(Ranking().thisPlayerRank->rankNum) : 0;
  }
};
REGISTER_VIEW(RankRewardPopView);

// Who got farthest: the first three as they look, all others in a list.
class MainRogueRankActivity final : public BannerPanel {
 public:
  PanelOf<Podium> podium{*this, "podium"};
  RowList<RankRow> ranks{*this, "ranks", RankRow::kHeight};
  PanelOf<RankRow> own{*this, "own"};
  Button rewards{*this, "rewards", Lang::Activity(12), &MainRogueRankActivity::ShowRewards};

 private:
  void InitPanel() override {
    ShowBanner(Row().activityName, Row().activityInfo);
    if (EndOfRanking() <= TimeManager::Instance().GetDateTime()) banner->info.Set(Lang::Activity(28).Get());
    ActivityRankGetListRequest request;
    request.set_tplid(Id());
    Send<ActivityRankGetList>(std::move(request), &MainRogueRankActivity::OnRanking);
  }

  DateTime EndOfRanking() const {
    return TimeManager::Instance().GetTime(
        static_cast<std::int64_t>(PageData<ActivityRankTimeInfoJson>().inactiveTime));
  }

  // First until the ranking is settled, then until it is gone.
  std::string TimeText() const override {
    constexpr TimeLeftRow kRanking[] = {{kDay, Lang::Activity(42)},
                                        {kHour, Lang::Activity(43)},
                                        {kMinute, Lang::Activity(44)},
                                        {kSecond, Lang::Activity(45)}};
    constexpr TimeLeftRow kRest[] = {{kDay, Lang::Activity(46)},
                                     {kHour, Lang::Activity(47)},
                                     {kMinute, Lang::Activity(48)},
                                     {kSecond, Lang::Activity(49)}};
    if (IntList(Row().existencTime)[0] == 0) return {};
    const TimeManager& time = TimeManager::Instance();
    const TimeSpan ranking = time.GetLeftTimeSpan(EndOfRanking()), rest = time.GetLeftTimeSpan(EndTime());
    if (ranking > TimeSpan()) return TimeLeftText(ranking, kRanking);
    return EndTime() != kNoEnd && rest > TimeSpan() ? TimeLeftText(rest, kRest) : std::string();
  }

  void OnRanking(const ActivityRankGetListResponse& reply) {
    const ActivitySource* activity = UserInfoManager::Instance().activityModel.Find(Id());
    if (!activity) return;
    Ranking() = ActivityRankModel(*activity, reply);
    if (!GetObject().Active()) return;

    Podium::Places first;
    for (const auto& entry : Ranking().allRankList) {
      if (entry.rankNum < 1 || entry.rankNum > first.size()) continue;
      first[entry.rankNum - 1] = Podium::Place{.name = Plain(entry.userInfo.name),
                                               .value = ProgressText(Ranking().logicType, entry),
                                               .hero = LookOf(entry.jsonData)};
    }
    podium->Show(first);
    ranks.Show(static_cast<int>(Ranking().allRankList.size()), [](RankRow& row, int i) {
      const auto& entry = Ranking().allRankList[static_cast<std::size_t>(i)];
      row.Show(entry.rankNum, entry.userInfo, ProgressText(Ranking().logicType, entry));
    });
    const auto& mine = Ranking().thisPlayerRank;
    own->Show(mine ? mine->rankNum : 0, UserInfoManager::Instance().OwnUserInfo(),
              mine ? ProgressText(Ranking().logicType, *mine) : std::string());
  }

  void ShowRewards() {
    MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::ActivityRankRewardPopView, nullptr,
                                        CellList<std::int32_t>(Row().param)[1]);
  }
};
REGISTER_COMPONENT(MainRogueRankActivity);
