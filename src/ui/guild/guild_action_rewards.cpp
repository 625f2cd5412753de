#include <algorithm>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "base/messages/guildactionviewmsg.h"
#include "config/tables/guildactionbuff.h"
#include "config/tables/guildactionperson.h"
#include "config/tables/guildactiontotal.h"
#include "config/tables/mapbuff.h"
#include "config/text_reference.h"
#include "config/texts/guildaction.h"
#include "core/common/screens/guildactionfinishrewardview.h"
#include "core/common/screens/guildactionrewardview.h"
#include "core/common/screens/guildactionview.h"
#include "engine/app.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "net/result_codes.h"
#include "player/models/guild_model.h"
#include "ui/guild/guild_action.h"
#include "ui/guild/guild_page.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/red_point.h"
#include "ui/rewards/rewards.h"

// What can be had in the guild's action beside its fights.

int TicketsLeft() { return std::max(Int(Arg(GuildArg::kActionFreeItemNum)) - int(OwnGuild().getActionTickets), 0); }

namespace {
bool Accepts(std::uint32_t result, ViewType own) {
  return AcceptGuildResult(result, {own, Screens::GuildActionView::kType});
}
void TellAction() { Tell(GuildActionViewMsg::RefreshGuildActionView()); }
}  // namespace

// A free ticket, now and then.
class GuildActionTicketView final : public View {
 public:
  Text title{*this, "title", Lang::GuildAction::TicketTitle};
  Button back{*this, "back", &GuildActionTicketView::HideView};
  ItemCells ticket{*this, "ticket", {170, 170}};
  Text info{*this, "info", Lang::GuildAction::TicketInfo};
  Text left{*this, "left"};
  Button claim{*this, "claim", " ", &GuildActionTicketView::Claim};
  Every tick{*this, 1, &GuildActionTicketView::UpdateTimeInfo};

  void Renew() override {
    ticket.ShowItems(Arg(GuildArg::kActionFreeItem));
    left.Set(Format(Lang::GuildAction::TicketsLeft.Get(), TicketsLeft()));
    claim.Show(TicketsLeft() > 0);
    UpdateTimeInfo();
  }

 private:
  void UpdateTimeInfo() {
    const std::string wait = ClockText(OwnGuild().getActionTicketTimeStamp);
    claim.SetText(wait.empty() ? std::string(Lang::GuildAction::ClaimTicket) : wait);
    claim->interactable = wait.empty();
  }
  void Claim() { SendHearingRefusals<GuildActionGainTicket>({}, &GuildActionTicketView::OnClaimed); }
  void OnClaimed(const GuildActionGainTicketResponse& reply) {
    if (!Accepts(reply.result(), viewType())) return;
    ++OwnGuild().getActionTickets;
    OwnGuild().getActionTicketTimeStamp = reply.nexttickettime();
    ShowRewardTips({GetRewardItems(Arg(GuildArg::kActionFreeItem))});
    TellAction();
  }
};
REGISTER_VIEW(GuildActionTicketView);

// ----- Buffs -----

class GuildActionBuffItem final : public UiPart {
 public:
  static constexpr float kHeight = 180;

  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};
  Text cost{*this, "cost"};
  Button activate{*this, "activate", Lang::GuildAction::ActivateBuff,
                  [](GuildActionBuffItem& item) { item.onActivate(); }};
  Picture activeMark{*this, "activeMark", "Ui|tick"};
  Text active{*this, "active", Lang::GuildAction::BuffActive};

  std::function<void()> onActivate;

  void InitItem(const GuildactionbuffData& row) {
    const auto buff = ConfigUtility::GetMapbuffData(row.mapBuff);
    const bool isActive = std::ranges::count(OwnGuild().guildActionBuffIds, row.id) > 0;
    GetObject().name = "buff" + std::to_string(row.id);
    icon.Set(GetApp().assets.LoadSprite(buff->icon));
    name.Set(Utility::GetLangValueByLine(buff->name));
    info.Set(Utility::GetLangValueByLine(buff->info));
    cost.Set(Format(Lang::GuildAction::BuffCost.Get(), row.cost));
    activate.Show(!isActive && MayAct(GuildArg::kActionBuffLimit));
    activeMark.Show(isActive);
    active.Show(isActive);
  }
};
REGISTER_COMPONENT(GuildActionBuffItem);

// What the guild can buy with its funds, for all fights of the action.
class GuildActionBuffView final : public View {
 public:
  Text title{*this, "title", Lang::GuildAction::BuffTitle};
  Button back{*this, "back", &GuildActionBuffView::HideView};
  Text funds{*this, "funds"};
  RowList<GuildActionBuffItem> buffs{*this, "buffs", GuildActionBuffItem::kHeight};

  void Renew() override {
    const auto rows = GetConfigDic<GuildactionbuffData>();
    funds.Set(Format(Lang::GuildAction::GuildFunds.Get(), OwnGuild().guildInfo.funds));
    buffs.Renew(static_cast<int>(rows.size()), [this, rows](GuildActionBuffItem& item, int i) {
      const GuildactionbuffData& row = *(rows.begin() + i);
      item.InitItem(row);
      item.onActivate = [this, id = row.id] { Activate(id); };
    });
  }

 private:
  void Activate(int id) {
    if (static_cast<int>(OwnGuild().guildInfo.funds) < ConfigUtility::GetGuildactionbuffData(id)->cost) {
      return Tip(Utility::GetTextByErrorCode(ERR_GUILD_FUND_NOT_ENOUGH));
    }
    GuildActionActiveBuffRequest request;
    request.set_buff_id(id);
    SendHearingRefusals<GuildActionActiveBuff>(std::move(request), &GuildActionBuffView::OnActivated);
  }
  void OnActivated(const GuildActionActiveBuffResponse& reply, const GuildActionActiveBuffRequest& request) {
    if (!Accepts(reply.result(), viewType())) return;
    OwnGuild().guildActionBuffIds.push_back(request.buff_id());
    OwnGuild().guildInfo.funds -=
        static_cast<std::uint32_t>(ConfigUtility::GetGuildactionbuffData(request.buff_id())->cost);
    TellAction();
    TellHall();
  }
};
REGISTER_VIEW(GuildActionBuffView);

// ----- Rewards for points -----

class GuildActionRewardItem final : public UiPart {
 public:
  static constexpr float kHeight = 172;

  Picture card{*this, "card", "Ui|card"};
  Picture badge{*this, "badge", "Ui|star"};
  Text points{*this, "points"};
  ItemCells rewards{*this, "rewards", {116, 116}, 10};
  Button claim{*this, "claim", Lang::GuildAction::CollectReward, [](GuildActionRewardItem& item) { item.onClaim(); }};
  Text missing{*this, "missing", Lang::GuildAction::NotReached};
  Picture hasReward{*this, "hasReward", "Ui|tick"};

  std::function<void()> onClaim;

  GuildActionRewardItem() { rewards.centred = false; }
  // Guild rewards ask for their points first, also of those who had them before the guild lost some.
  void InitItem(int pointNeed, std::string_view reward, bool isReached, bool isClaimed) {
    points.Set(std::to_string(pointNeed));
    rewards.ShowItems(reward);
    claim.Show(isReached && !isClaimed);
    missing.Show(!isReached && !isClaimed);
    hasReward.Show(isClaimed);
  }
};
REGISTER_COMPONENT(GuildActionRewardItem);

// What the player's points are worth, or those of the guild. Argument: which.
class GuildActionRewardView final : public View {
 public:
  Text title{*this, "title"};
  Button back{*this, "back", &GuildActionRewardView::HideView};
  Text points{*this, "points"};
  RowList<GuildActionRewardItem> rewards{*this, "rewards", GuildActionRewardItem::kHeight};

  void BeginShow(const Args& args) override {
    const Screens::GuildActionRewardView opened = args;
    type_ = opened.type;
    IsOwn() ? ReadRows<GuildactionpersonData>() : ReadRows<GuildactiontotalData>();
  }
  void Renew() override;

 private:
  struct Row {
    int id, pointNeed;
    std::string_view reward;
  };
  bool IsOwn() const { return type_ == GuildActionRewardType::Person; }
  std::uint32_t Points() const { return IsOwn() ? OwnGuild().personActions : OwnGuild().guildActions; }
  std::vector<std::int32_t>& Claimed() const {
    return IsOwn() ? OwnGuild().personActionRewardSigns : OwnGuild().guildActionRewardSigns;
  }

  template <class Data>
  void ReadRows() {
    rows_.clear();
    for (const Data& row : GetConfigDic<Data>()) {
      if (row.id >= 1) rows_.push_back({row.id, row.pointNeed, row.reward});
    }
  }
  void ShowRow(GuildActionRewardItem& item, const Row& row);

  template <class Command>
  void Claim(int id) {
    typename Command::Request request;
    request.set_index(static_cast<std::uint32_t>(id));
    SendHearingRefusals<Command>(
        std::move(request), &GuildActionRewardView::OnClaimed<typename Command::Response, typename Command::Request>);
  }
  template <class Reply, class Request>
  void OnClaimed(const Reply& reply, const Request& request) {
    if (!Accepts(reply.result(), viewType())) return;
    const int id = static_cast<int>(request.index());
    Claimed().push_back(id);
    const auto row = std::ranges::find(rows_, id, &Row::id);
    if (row != rows_.end()) ShowRewardTips({GetRewardItems(row->reward)});
  }

  GuildActionRewardType type_ = GuildActionRewardType::Person;
  std::vector<Row> rows_;
};
REGISTER_VIEW(GuildActionRewardView);

void GuildActionRewardView::Renew() {
  title.Set((IsOwn() ? Lang::GuildAction::PersonRewardTitle : Lang::GuildAction::GuildRewardTitle).Get());
  points.Set(Format((IsOwn() ? Lang::GuildAction::PersonPoints : Lang::GuildAction::GuildPoints).Get(), Points()));
  rewards.Renew(static_cast<int>(rows_.size()),
                [this](GuildActionRewardItem& item, int i) { ShowRow(item, rows_[i]); });
}

void GuildActionRewardView::ShowRow(GuildActionRewardItem& item, const Row& row) {
  const bool isReached = row.pointNeed <= static_cast<int>(Points());
  const bool isClaimed = std::ranges::count(Claimed(), row.id) > 0;
  item.GetObject().name = "reward" + std::to_string(row.id);
  item.InitItem(row.pointNeed, row.reward, isReached, isClaimed && (IsOwn() || isReached));
  item.onClaim = [this, id = row.id] {
    IsOwn() ? Claim<GuildActionGetPersonReward>(id) : Claim<GuildActionGetTotalReward>(id);
  };
}

// The reward of a stage that the guild has cleared.
class GuildActionFinishRewardView final : public View {
 public:
  Text title{*this, "title", Lang::GuildAction::StageRewardTitle};
  Button back{*this, "back", &GuildActionFinishRewardView::HideView};
  ItemCells rewards{*this, "rewards"};
  Button claim{*this, "claim", Lang::GuildAction::CollectStageReward, &GuildActionFinishRewardView::Claim};
  Text claimed{*this, "claimed", Lang::GuildAction::StageRewardCollected};

  void BeginShow(const Args& args) override {
    const Screens::GuildActionFinishRewardView opened = args;
    if (opened.round == 0) return;
    round_ = opened.round;
    sort_ = opened.sort;
  }
  void Renew() override {
    const GuildstageData* row = RowOfStage(round_, sort_);
    const GuildActionStageInfo* stage = OwnGuild().FindStage(round_, sort_);
    if (!row || !stage) return HideViewSoon();
    rewards.ShowItems(row->finishReward);
    claim.Show(!stage->isRewardTaken);
    claimed.Show(stage->isRewardTaken);
  }

 private:
  void Claim() {
    GuildActionFinishRewardRequest request;
    request.set_round(round_);
    request.set_sort(sort_);
    SendHearingRefusals<GuildActionFinishReward>(std::move(request), &GuildActionFinishRewardView::OnClaimed);
  }
  void OnClaimed(const GuildActionFinishRewardResponse& reply) {
    if (!Accepts(reply.result(), viewType())) return;
    if (GuildActionStageInfo* stage = OwnGuild().FindStage(round_, sort_)) stage->isRewardTaken = true;
    ShowRewardTips({GetRewardItems(RowOfStage(round_, sort_)->finishReward)});
    TellAction();
    HideView();
  }

  std::uint32_t round_ = 0, sort_ = 0;
};
REGISTER_VIEW(GuildActionFinishRewardView);
