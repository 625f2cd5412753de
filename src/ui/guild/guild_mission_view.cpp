#include <algorithm>
#include <functional>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "config/tables/guildmission.h"
#include "config/text_reference.h"
#include "config/texts/guild.h"
#include "core/common/time_manager.h"
#include "engine/app.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "player/user_info_manager.h"
#include "ui/guild/guild_page.h"
#include "ui/parts/item_cells.h"
#include "ui/rewards/rewards.h"

namespace {
constexpr int kGuildExperience = 301000002, kGuildMoney = 301000003;

struct GuildMissionSingleData {
  Ref<const GuildmissionData> row;
  bool hadGot = false, canGet = false;
};

std::uint64_t HeldFor(const GuildmissionData& mission) {
  const Item* held = User().items.GetItemByTplId(SingleItem(mission.cost).item);
  return held ? held->num() : 0;
}
bool IsCanGet(const GuildmissionData& mission) {
  return HeldFor(mission) >= static_cast<std::uint64_t>(SingleItem(mission.cost).count);
}

std::vector<Item> RewardOf(const GuildmissionData& mission) {
  std::vector<Item> items = GetRewardItems(mission.reward);
  if (mission.guildExp > 0) items.emplace_back(kGuildExperience, static_cast<std::uint64_t>(mission.guildExp));
  if (mission.guildMoney > 0) items.emplace_back(kGuildMoney, static_cast<std::uint64_t>(mission.guildMoney));
  return items;
}
}  // namespace

// What a mission asks for, what it brings, and the button that hands it in.
class GuildMissionNode final : public UiPart {
 public:
  static constexpr float kHeight = 220;

  Picture card{*this, "card", "Ui|card"};
  ItemCells wanted{*this, "wanted", {132, 132}};
  Text target{*this, "target", Lang::Guild::MissionTarget};
  Text name{*this, "name"};
  Text count{*this, "count"};
  Text rewardLabel{*this, "rewardLabel", Lang::Guild::MissionReward};
  ItemCells rewards{*this, "rewards", {116, 116}, 10};
  Button submit{*this, "submit", Lang::Guild::MissionSubmit, [](GuildMissionNode& node) { node.onSubmit(); }};
  Picture doneMark{*this, "doneMark", "Ui|tick"};
  Text done{*this, "done", Lang::Guild::MissionSubmitted};

  std::function<void()> onSubmit;

  GuildMissionNode() { rewards.centred = false; }
  void InitNode(const GuildMissionSingleData& mission) {
    const ItemCount cost = SingleItem(mission.row->cost);
    const bool canGet = IsCanGet(*mission.row);
    const std::string held = std::to_string(HeldFor(*mission.row));
    GetObject().name = "mission" + std::to_string(mission.row->sort);
    wanted.ShowItems(mission.row->cost);
    name.Set(Utility::GetLangValueByLine(ConfigUtility::GetItemData(cost.item)->nameTextPath));
    count.Set(
        Format(Lang::Guild::MissionItemCount.Get(), canGet ? held : "<color=red>" + held + "</color>", cost.count));
    rewards.ShowItems(RewardOf(*mission.row));
    submit.Show(canGet && !mission.hadGot);
    doneMark.Show(mission.hadGot);
    done.Show(mission.hadGot);
  }
};
REGISTER_COMPONENT(GuildMissionNode);

// Things that the guild needs today, round by round.
class GuildMissionView final : public AskingFirst<GuildPage> {
 public:
  Button back{*this, "back", &GuildMissionView::HideView};
  Text title{*this, "title", Lang::Guild::GuildMissions};
  Text time{*this, "time"};
  RowList<GuildMissionNode> list{*this, "missions", GuildMissionNode::kHeight};
  Every tick{*this, 1, &GuildMissionView::OnTick};

  void BeginShow(const Args&) override { OpenInGuild<GetGuildMissionList>(&GuildMissionView::OnMissions); }
  void Renew() override;

 private:
  void OnMissions(const GetGuildMissionListResponse& reply);
  void ShowTime();
  void OnTick() {
    ShowTime();
    if (day_.IsOver()) Send<GetGuildMissionList>({}, &GuildMissionView::OnMissions);
  }

  void Complete(const GuildmissionData& mission) {
    GuildMissionCompleteRequest request;
    request.set_round(static_cast<std::uint32_t>(mission.round));
    request.set_sort(static_cast<std::uint32_t>(mission.sort));
    SendHearingRefusals<GuildMissionComplete>(std::move(request), &GuildMissionView::OnCompleted);
  }
  void OnCompleted(const GuildMissionCompleteResponse& reply, const GuildMissionCompleteRequest& request);
  Routine RefreshGuild() {
    co_await Seconds(1.5f);  // the rewards slide by first
    ReadGuildAnew();
  }

  std::vector<GuildMissionSingleData> missions_;
  std::vector<GuildMissionSingleData> shown_;  // of the round
  int round_ = 1, roundMax_ = 1;
  DayWatch day_;
};
REGISTER_VIEW(GuildMissionView);

void GuildMissionView::OnMissions(const GetGuildMissionListResponse& reply) {
  roundMax_ = static_cast<int>(reply.roundmax());
  missions_.clear();
  for (const GuildmissionData& row : GetConfigDic<GuildmissionData>()) {
    if (row.groupId != static_cast<int>(reply.groupid())) continue;
    const bool isDone = std::ranges::any_of(reply.completemissionlist(), [&](const Messages::GuildMission& done) {
      return static_cast<int>(done.round()) == row.round && static_cast<int>(done.sort()) == row.sort;
    });
    missions_.push_back({&row, isDone});
  }
  day_.Begin();
}

// That of the first mission which isn't done, else the last.
void GuildMissionView::Renew() {
  round_ = roundMax_;
  for (const auto& mission : missions_) {
    if (!mission.hadGot) round_ = std::min(round_, mission.row->round);
  }
  shown_.clear();
  std::ranges::copy_if(missions_, std::back_inserter(shown_),
                       [&](const auto& one) { return one.row->round == round_; });
  for (GuildMissionSingleData& mission : shown_) mission.canGet = !mission.hadGot && IsCanGet(*mission.row);
  std::ranges::sort(shown_, std::less(), [](const GuildMissionSingleData& mission) {
    return std::tuple(!mission.canGet, mission.hadGot, mission.row->sort);
  });
  list.Renew(static_cast<int>(shown_.size()), [this](GuildMissionNode& node, int i) {
    const GuildMissionSingleData& mission = shown_[i];
    node.InitNode(mission);
    node.onSubmit = [this, row = mission.row] { Complete(*row); };
  });
  ShowTime();
}

void GuildMissionView::ShowTime() {
  const TimeSpan left = TimeManager::Instance().GetTimeLeft();
  time.Set(Format(Lang::Guild::MissionRounds.Get(), roundMax_ - round_, roundMax_, left.Hours(), left.Minutes(),
                  left.Seconds()));
}

void GuildMissionView::OnCompleted(const GuildMissionCompleteResponse& reply,
                                   const GuildMissionCompleteRequest& request) {
  if (!AcceptGuildResult(reply.result(), {viewType()})) return;
  const auto done = std::ranges::find_if(missions_, [&](const GuildMissionSingleData& mission) {
    return mission.row->round == static_cast<int>(request.round()) &&
           mission.row->sort == static_cast<int>(request.sort());
  });
  if (done == missions_.end()) return;  // the list was read anew meanwhile
  done->hadGot = true;
  const GuildmissionData& row = *done->row;
  ShowRewardTips({RewardOf(row)});
  if (row.guildExp > 0 || row.guildMoney > 0) GetApp().routines.Start(*this, RefreshGuild());
}
