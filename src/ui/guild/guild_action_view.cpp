#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "config/tables/guildactionperson.h"
#include "config/tables/guildactiontotal.h"
#include "config/tables/guildstage.h"
#include "config/tables/guildstagegroup.h"
#include "config/tables/item.h"
#include "config/texts/guildaction.h"
#include "core/common/screens/guildactionbuffview.h"
#include "core/common/screens/guildactionfinishrewardview.h"
#include "core/common/screens/guildactionlevelview.h"
#include "core/common/screens/guildactionrewardview.h"
#include "core/common/screens/guildactionticketview.h"
#include "engine/app.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "player/models/guild_model.h"
#include "player/user_info_manager.h"
#include "ui/framework/lists.h"
#include "ui/framework/ui_config.h"
#include "ui/guild/guild_action.h"
#include "ui/guild/guild_page.h"
#include "ui/parts/help_view.h"
#include "ui/parts/red_point.h"

namespace {
constexpr int kTicket = 309010102;

template <class Row>
std::string ShareReached(std::uint32_t points) {
  int all = 0, reached = 0;
  for (const Row& row : GetConfigDic<Row>()) {
    if (row.id < 1) continue;
    ++all;
    if (row.pointNeed <= static_cast<int>(points)) ++reached;
  }
  return reached ? Format("{0:F1}%", static_cast<float>(reached) / static_cast<float>(all) * 100) : std::string();
}

template <class Row>
bool CanClaimAny(std::uint32_t points, const std::vector<std::int32_t>& claimed) {
  return std::ranges::any_of(GetConfigDic<Row>(), [&](const Row& row) {
    return row.id >= 1 && row.pointNeed <= static_cast<int>(points) && !std::ranges::count(claimed, row.id);
  });
}

int RoundCount() {
  int last = 0;
  for (const GuildstageData& row : GetConfigDic<GuildstageData>()) last = std::max(last, row.round);
  return last;
}
}  // namespace

// A stage that all members wear down. A touch leads to its fight, or to the reward of one that is cleared.
class GuildActionStageNode final : public UiPart {
 public:
  static constexpr Vec2f kSize{420, 520};

  Picture card{*this, "card", "Ui|card"};
  Picture glow{*this, "glow", "Ui|glow"};
  Picture icon{*this, "icon"};
  Picture badge{*this, "badge", "Ui|round"};
  Text number{*this, "number"};
  Picture bar{*this, "bar", "Ui|barBack"};
  Picture fill{*this, "bar/fill", "Ui|bar"};
  Text progress{*this, "progress"};
  Picture end{*this, "end", "Ui|tick"};
  Picture red{*this, "red", "Ui|dot"};

  void InitItem(const GuildActionStageInfo& stage) {
    const auto group = GetConfigDic<GuildstagegroupData>().Find(stage.groupTplId);
    const float share = ShareLeft(stage);
    const bool isCleared = stage.progress == 0;
    GetObject().name = "stage" + std::to_string(stage.sort);
    card.Set(GetApp().assets.LoadSprite(isCleared ? "Ui|card" : "Ui|cardChosen"));
    icon.Set(GetApp().assets.LoadSprite(group ? group->icon : ""));
    icon->color = isCleared ? Color{0.5f, 0.5f, 0.6f, 1} : Color{1, 1, 1, 1};
    glow.Show(!isCleared);
    number.Set(std::to_string(stage.sort));
    fill.GetObject().area = {{0, 0}, {share, 1}, {0.5f, 0.5f}, {}, {-6, -6}};
    fill.Show(!isCleared);
    progress.Set(Format("{0:F1}%", share * 100));
    end.Show(isCleared);
    red.Show(isCleared && !stage.isRewardTaken);
    GetObject().GetOrAdd<ClickListener>().onClick = [round = stage.round, sort = stage.sort,
                                                     isCleared](const PointerEvent&) {
      isCleared ? OpenScreen(Screens::GuildActionFinishRewardView{.round = round, .sort = sort})
                : OpenScreen(Screens::GuildActionLevelView{.round = round, .sort = sort});
    };
  }
};
REGISTER_COMPONENT(GuildActionStageNode);

// The action of the guild: its rounds and stages, what members earned for themselves and together, and what helps them.
class GuildActionView final : public AskingFirst<GuildPage> {
 public:
  Button back{*this, "back", &GuildActionView::HideView};
  Text title{*this, "title", Lang::GuildAction::ActionTitle};
  HelpButton help{*this, "help", Lang::GuildAction::RuleContent, Lang::GuildAction::RuleTitle};
  Text time{*this, "time"};
  Button tickets{*this, "tickets", " ", [](GuildActionView&) { OpenScreen(Screens::GuildActionTicketView()); }};
  Picture ticketIcon{*this, "tickets/icon"};
  Text ticketCount{*this, "tickets/count"};
  Picture ticketPlus{*this, "tickets/plus", "Ui|plus"};
  RedPoint ticketMark{*this, "tickets/mark", &GuildActionView::HasTicket};

  Tabs rounds{*this, "rounds", &GuildActionView::OnClickRound};
  GridList<GuildActionStageNode> stages{*this, "stages", GuildActionStageNode::kSize, 24};

  Button personal{*this, "personal", Lang::GuildAction::PersonReward,
                  [](GuildActionView&) { OpenRewards(GuildActionRewardType::Person); }};
  Picture personalIcon{*this, "personal/icon", "Ui|person"};
  Text personalPoints{*this, "personal/points"};
  Text personalShare{*this, "personal/share"};
  RedPoint personalMark{
      *this, "personal/mark",
      [] { return CanClaimAny<GuildactionpersonData>(OwnGuild().personActions, OwnGuild().personActionRewardSigns); }};
  Button together{*this, "together", Lang::GuildAction::GuildReward,
                  [](GuildActionView&) { OpenRewards(GuildActionRewardType::Guild); }};
  Picture togetherIcon{*this, "together/icon", "Ui|guild"};
  Text togetherPoints{*this, "together/points"};
  Text togetherShare{*this, "together/share"};
  RedPoint togetherMark{
      *this, "together/mark",
      [] { return CanClaimAny<GuildactiontotalData>(OwnGuild().guildActions, OwnGuild().guildActionRewardSigns); }};
  Button buffs{*this, "buffs", Lang::GuildAction::ActionBuffs,
               [](GuildActionView&) { OpenScreen(Screens::GuildActionBuffView()); }};
  Picture buffsIcon{*this, "buffs/icon", "Ui|heart"};
  Text buffCount{*this, "buffs/count"};

  Every tick{*this, 1, &GuildActionView::OnTick};

  GuildActionView() { moneyTopInfo_ = {{MoneyType::GuildCoin}, {false}}; }
  void BeginShow(const Args&) override {
    round_ = 0;
    OwnGuild().guildActionResetTimeStamp = 0;  // what is known may be of an action that is over
    OpenInGuild<GuildActionGetInfo>(&GuildActionView::OnInfo);
  }
  void OnUncovered() override { Send<GuildActionGetInfo>({}, &GuildActionView::OnInfo, false); }
  void Renew() override;

 private:
  static void OpenRewards(GuildActionRewardType type) { OpenScreen(Screens::GuildActionRewardView{.type = type}); }
  static bool HasTicket() { return TicketsLeft() > 0 && ClockText(OwnGuild().getActionTicketTimeStamp).empty(); }

  void OnInfo(const GuildActionGetInfoResponse& reply) {
    OwnGuild().SetAction(reply);
    InitRounds();
  }
  void InitRounds();
  void OnClickRound(int tab);
  void ShowTime();
  void OnTick();

  int round_ = 0;  // 0: none is chosen yet
  std::vector<GuildActionStageInfo> shown_;
};
REGISTER_VIEW(GuildActionView);

void GuildActionView::Renew() {
  const GuildModel& guild = OwnGuild();
  ticketIcon.Set(GetApp().assets.LoadSprite(ConfigUtility::GetItemData(kTicket)->iconPath));
  ticketCount.Set(std::to_string(User().items.GetItemNum(kTicket)));
  personalPoints.Set(Format(Lang::GuildAction::PersonPoints.Get(), guild.personActions));
  togetherPoints.Set(Format(Lang::GuildAction::GuildPoints.Get(), guild.guildActions));
  personalShare.Set(ShareReached<GuildactionpersonData>(guild.personActions));
  togetherShare.Set(ShareReached<GuildactiontotalData>(guild.guildActions));
  buffCount.Set(guild.guildActionBuffIds.empty() ? std::string() : std::to_string(guild.guildActionBuffIds.size()));
  for (int round = 1; Tab* tab = rounds->GetTab(round - 1); ++round) {
    tab->ShowRedPoint(round != round_ && guild.GetRoundRedSign(round));
  }
  shown_ = guild.GetStageInfosByRound(round_);
  stages.growth = 1.3f;
  stages.Renew(static_cast<int>(shown_.size()),
               [this](GuildActionStageNode& node, int i) { node.InitItem(shown_[i]); });
  ShowTime();
}

// At first the last one that is open without a gap before it.
void GuildActionView::InitRounds() {
  const int count = RoundCount();
  if (round_ == 0) {
    while (round_ < count && OwnGuild().IsRoundOpen(round_ + 1)) ++round_;
  }
  std::vector<std::string> names;
  std::vector<int> locked;
  for (int round = 1; round <= count; ++round) {
    names.push_back(Format(Lang::GuildAction::RoundNumber.Get(), round));
    if (OwnGuild().IsRoundOpen(round)) continue;
    names.back() += Format(" · {0}", Lang::GuildAction::RoundLocked.Get());
    locked.push_back(round - 1);
  }
  rounds->InitTabGroup(names, round_ - 1, locked);
}

void GuildActionView::OnClickRound(int tab) {
  if (!OwnGuild().IsRoundOpen(tab + 1)) return Tip(Lang::GuildAction::RoundLockedTip.Get());
  if (std::exchange(round_, tab + 1) != tab + 1) stages->ShowStart();
  RenewSoon();
}

void GuildActionView::ShowTime() {
  const TimeSpan left = LeftUntil(OwnGuild().guildActionResetTimeStamp);
  time.Set(Format(Lang::GuildAction::ResetCountdown.Get(), left.TotalHours(), left.Minutes(), left.Seconds()));
}

void GuildActionView::OnTick() {
  const std::uint64_t reset = OwnGuild().guildActionResetTimeStamp;
  if (reset == 0) return;  // not answered yet
  LeftUntil(reset) < TimeSpan() ? HideView() : ShowTime();
}
