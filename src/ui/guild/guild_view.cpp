#include <algorithm>
#include <optional>
#include <vector>

#include "base/messages/guildviewmsg.h"
#include "base/singleton.h"
#include "base/text.h"
#include "config/tables/guildicon.h"
#include "config/tables/guildlevel.h"
#include "config/tables/item.h"
#include "config/text_reference.h"
#include "config/texts/guild.h"
#include "core/common/screens/guildflagselectview.h"
#include "core/common/screens/guildhallview.h"
#include "core/common/screens/guildsettingview.h"
#include "core/common/screens/guildview.h"
#include "core/common/text_checks.h"
#include "core/common/time_manager.h"
#include "engine/ui/kit.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"
#include "player/models/guild_model.h"
#include "player/user_info_manager.h"
#include "ui/framework/lists.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/ui_config.h"
#include "ui/guild/guild_page.h"
#include "ui/shop/price.h"

// The way into a guild: those that there are, the search for one, and a new one.

namespace {
// For somebody who turns out to be in a guild already, or is from now on.
void GoToHall(GuildModel& model) {
  class Door : public Singleton<Door>, public Owner {
   public:
    void Open() {
      OpenScreen(Screens::GuildHallView());
      CloseScreen(Screens::GuildView());
    }
  };
  model.RequestGuildInfo(Bind<&Door::Open>(&Door::Instance()));
}

// The guild that the server has told of meanwhile.
bool SendHome() {
  if (OwnGuild().guildInfo.id == 0) return false;
  Tip(Lang::Guild::AlreadyInGuild.Get());
  GoToHall(OwnGuild());
  return true;
}

void SayWhenToJoin(std::uint64_t time) {
  const TimeSpan left = LeftUntil(time);
  Tip(Format(Lang::Guild::JoinCooldown.Get(), left.Hours(), left.Minutes(), left.Seconds()));
}
}  // namespace

// A guild that the player could join.
class RecommendGuildNode final : public UiPart {
 public:
  static constexpr float kHeight = 164;

  Picture flag{*this, "flag"};
  PlainText name{*this, "name"};
  Text id{*this, "id"};
  Text level{*this, "level"};
  Text leader{*this, "leader"};
  Picture people{*this, "people", "Ui|team"};
  Text members{*this, "members"};
  PlainText server{*this, "server"};
  Text condition{*this, "condition"};
  Picture applied{*this, "applied", "Ui|tick"};
  Button join{*this, "join", Lang::Guild::ApplyButton, &RecommendGuildNode::Join};

  void SetData(const GuildInfo& guild);

 private:
  static bool HasApplied(std::uint64_t guild) {
    return std::ranges::find(OwnGuild().requestGuildIds, guild) != OwnGuild().requestGuildIds.end();
  }
  void Join();
  void OnAsked(const GuildAskResponse& reply, const GuildAskRequest& request);

  GuildInfo guild_;
};
REGISTER_COMPONENT(RecommendGuildNode);

void RecommendGuildNode::SetData(const GuildInfo& guild) {
  guild_ = guild;
  ShowFlag(flag, guild.iconTplId);
  name.Set(guild.name);
  id.Set(Format(Lang::Guild::GuildId.Get(), guild.id));
  level.Set(Format(Lang::Guild::Level.Get(), guild.level));
  leader.Set(Format(Lang::Guild::ChairmanName.Get(), Plain(guild.chairmanName)));
  const auto row = GetConfigDic<GuildlevelData>().Find(static_cast<int>(guild.level));
  members.Set(Format(Lang::Guild::MemberCount.Get(), guild.members, row ? row->peopleNum : 0));
  server.Set(guild.serverName);
  condition.Set(Format(Lang::Guild::RequiredLevel.Get(), guild.conditionLv));
  const bool isStrongEnough = User().guardianData.guardianLevel >= int(guild.conditionLv);
  condition->color = isStrongEnough ? Kit::kQuiet : UiConfig::kLoss;
  const bool hasApplied = HasApplied(guild.id);
  applied.Show(hasApplied);
  join.SetText((hasApplied ? Lang::Guild::Applied : Lang::Guild::ApplyButton).Get());
  Kit::SetLook(*join, hasApplied ? Kit::Look::Normal : Kit::Look::Accent);
}

void RecommendGuildNode::Join() {
  if (SendHome()) return;
  if (User().guardianData.guardianLevel < int(guild_.conditionLv)) {
    return Tip(Lang::Guild::LevelTooLow.Get());
  }
  const std::uint64_t mayJoin = OwnGuild().addGuildAgainTimeStamp;
  if (static_cast<std::int64_t>(mayJoin) > TimeManager::Instance().GetCurrentTime()) return SayWhenToJoin(mayJoin);
  GuildAskRequest request;
  request.set_guildid(static_cast<std::uint32_t>(guild_.id));
  SendHearingRefusals<GuildAsk>(std::move(request), &RecommendGuildNode::OnAsked);
}

void RecommendGuildNode::OnAsked(const GuildAskResponse& reply, const GuildAskRequest& request) {
  if (reply.result() == ERR_GUILD_ENTER_CD && reply.entercdtime() != 0) {
    OwnGuild().addGuildAgainTimeStamp = reply.entercdtime();
    return SayWhenToJoin(reply.entercdtime());
  }
  const bool isRepeated = reply.result() == ERR_GUILD_ASK_REPEAT;
  if (!isRepeated && !ProtocolManager::Instance().ProcessResultCode(reply.result())) {
    if (reply.result() == ERR_GUILD_IN) GoToHall(OwnGuild());
    return;
  }
  if (reply.guildid() != 0) return GoToHall(OwnGuild());
  if (HasApplied(request.guildid())) return Tip(Lang::Guild::AlreadyApplied.Get());
  OwnGuild().requestGuildIds.push_back(request.guildid());
}

// ---------------------------------------------------------------------------------------------------------------------

// Guilds that the server has named.
class GuildRows final : public RowList<RecommendGuildNode> {
 public:
  GuildRows(Widgets& owner, std::string_view name) : RowList(owner, name, RecommendGuildNode::kHeight) {}

  void Keep(const google::protobuf::RepeatedPtrField<Messages::Guild>& records) {
    guilds_ = std::vector<GuildInfo>(records.begin(), records.end());
    (*this)->ShowStart();
  }
  void Renew() {
    RowList::Renew(static_cast<int>(guilds_.size()),
                   [this](RecommendGuildNode& row, int i) { row.SetData(guilds_[i]); });
  }

 private:
  std::vector<GuildInfo> guilds_;
};

// Guilds that the server suggests.
class GuildRecommendPanel final : public UiPart {
 public:
  GuildRows list{*this, "guilds"};
  Button refresh{*this, "refresh", Lang::Guild::RefreshList, &GuildRecommendPanel::OnClickRefreshBtn};

  GuildRecommendPanel() { list.emptyText = Lang::Guild::NoRecommendations; }
  void Keep(const GuildGetRecommendResponse& reply) { list.Keep(reply.guildlist()); }
  void Renew() override { list.Renew(); }

 private:
  void OnClickRefreshBtn() {
    const std::int64_t now = TimeManager::Instance().GetCurrentTime();
    if (now < mayRefresh_) return Tip(Lang::Guild::RefreshCooldown.Get());
    mayRefresh_ = now + Int(Arg(GuildArg::kRefreshButton));
    Send<GuildGetRecommend>({}, &GuildRecommendPanel::Keep);
  }

  std::int64_t mayRefresh_ = 0;  // server seconds
};
REGISTER_COMPONENT(GuildRecommendPanel);

// The guild of that number, or those with that in their name.
class GuildSearchPanel final : public UiPart {
 public:
  TextField input{*this, "input", Lang::Guild::SearchPlaceholder};
  Button search{*this, "search", Lang::Guild::SearchTab, &GuildSearchPanel::OnClickSearchBtn};
  GuildRows list{*this, "guilds"};

  // What was found before is still there, but no word that there was nothing.
  void Begin() { hasAnswer_ = false; }
  void Renew() override {
    list.emptyText = hasAnswer_ ? Lang::Guild::SearchNothing : Lang::Guild::SearchHint;
    list.Renew();
  }

 private:
  void OnClickSearchBtn() {
    const std::string& text = input->Value();
    if (Trim(text).empty()) return;
    GuildSearchRequest request;
    const auto id = Utility::IsNumeric(text) ? ReadNumber<std::uint32_t>(text) : std::nullopt;
    id.value_or(0) != 0 ? request.set_id(*id) : request.set_name(text);
    Send<GuildSearch>(std::move(request), &GuildSearchPanel::OnFound);
  }
  void OnFound(const GuildSearchResponse& reply) {
    list.Keep(reply.guildlist());
    hasAnswer_ = true;
  }

  bool hasAnswer_ = false;
};
REGISTER_COMPONENT(GuildSearchPanel);

// A guild of the player's own.
class GuildCreatePanel final : public UiPart {
 public:
  Picture card{*this, "card", "Ui|panel"};
  Picture glow{*this, "glow", "Ui|glow"};
  Picture flag{*this, "flag"};
  Button changeFlag{*this, "changeFlag", Lang::Guild::CreateFlag, &GuildCreatePanel::OnClickChangeFlagBtn};
  Text nameLabel{*this, "nameLabel", Lang::Guild::CreateName};
  TextField name{*this, "name", Lang::Guild::NamePlaceholder};
  Text noticeLabel{*this, "noticeLabel", Lang::Guild::CreateNotice};
  TextField notice{*this, "notice", Lang::Guild::DefaultNotice};
  Text costLabel{*this, "costLabel", Lang::Guild::CreateCost};
  Picture costIcon{*this, "costIcon"};
  Text cost{*this, "cost"};
  Button create{*this, "create", Lang::Guild::CreateButton, &GuildCreatePanel::OnClickCreateBtn};
  On flagChosen{*this, &GuildCreatePanel::CreateFlagChange};

  void Begin() { flagId_ = 1; }
  void Renew() override {
    ShowFlag(flag, flagId_);
    price_ = PriceToPay(Arg(GuildArg::kCreateCost));
    ShowPrice(price_, costIcon, cost);
    const std::uint64_t held = User().items.GetItemNum(price_.item);
    cost->color = Kit::kBright;  // the text has its own red
    cost.Set(Format((CanPay() ? Lang::Guild::CostEnough : Lang::Guild::CostShort).Get(), held, price_.count));
  }

 private:
  bool CanPay() const { return User().items.Has(price_); }
  void CreateFlagChange(const GuildViewMsg::CreateFlagChange& message) {
    flagId_ = message.flag;
    RenewSoon();
  }
  void OnClickChangeFlagBtn() { OpenScreen(Screens::GuildFlagSelectView{.current = flagId_}); }
  void OnClickCreateBtn();
  void OnCreated(const GuildCreateResponse& reply) {
    const bool isDone = ProtocolManager::Instance().ProcessResultCode(reply.result());
    if (isDone || reply.result() == ERR_GUILD_IN) GoToHall(OwnGuild());
  }

  int flagId_ = 1;
  ItemCount price_;
};
REGISTER_COMPONENT(GuildCreatePanel);

void GuildCreatePanel::OnClickCreateBtn() {
  if (!CanPay()) {
    const std::string_view item = Utility::GetLangValueByLine(ConfigUtility::GetItemData(price_.item)->nameTextPath);
    return Tip(Format(Lang::Guild::CreateItemShort.Get(), item));
  }
  if (SendHome() || !AreFine({GuildNameIn(name), GuildNoticeIn(notice)})) return;
  GuildCreateRequest request;
  request.set_name(name->Value());
  request.set_notice(Trim(notice->Value()).empty() ? std::string(Lang::Guild::DefaultNotice) : notice->Value());
  request.set_pic(static_cast<std::uint32_t>(flagId_));
  SendHearingRefusals<GuildCreate>(std::move(request), &GuildCreatePanel::OnCreated);
}

// ---------------------------------------------------------------------------------------------------------------------

class GuildView final : public AskingFirst<GuildPage> {
 public:
  Button back{*this, "back", &GuildView::HideView};
  Text title{*this, "title"};
  Tabs tabs{*this, "tabs", &GuildView::OnClickGroupTab};
  PanelOf<GuildRecommendPanel> recommended{*this, "recommended"};
  PanelOf<GuildSearchPanel> search{*this, "search"};
  PanelOf<GuildCreatePanel> create{*this, "create"};

  GuildView() { moneyTopInfo_ = {{MoneyType::Diamond}, {true}}; }
  void BeginShow(const Args&) override { OpenInGuild<GuildGetRecommend>(&GuildView::OnRecommended); }

 private:
  void OnRecommended(const GuildGetRecommendResponse& reply) {
    tabs->InitTabGroup({Lang::Guild::RecommendTab, Lang::Guild::SearchTab, Lang::Guild::CreateTab}, 0);
    recommended->Keep(reply);
  }
  void OnClickGroupTab(int tab) {
    constexpr LangText kTitles[] = {Lang::Guild::RecommendTitle, Lang::Guild::SearchTitle, Lang::Guild::CreateTitle};
    title.Set(kTitles[tab].Get());
    recommended.Show(tab == 0);
    search.Show(tab == 1);
    create.Show(tab == 2);
    if (tab == 1) search->Begin();
    if (tab == 2) create->Begin();
  }
};
REGISTER_VIEW(GuildView);

// ---------------------------------------------------------------------------------------------------------------------

class GuildFlagSelectNode final : public UiPart {
 public:
  Button card{*this, "card", " ", &GuildFlagSelectNode::OnClickNode};
  Picture icon{*this, "icon"};
  Picture chosen{*this, "chosen", "Ui|tick"};

  void InitNode(int flag, bool isChosen) {
    flag_ = flag;
    GetObject().name = "flag" + std::to_string(flag);
    ShowFlag(icon, flag);
    chosen.Show(isChosen);
  }

 private:
  void OnClickNode() {
    CloseScreen(Screens::GuildFlagSelectView());
    Tell(GuildViewMsg::CreateFlagChange{.flag = flag_});
    Tell(GuildViewMsg::SettingFlagChange{.flag = flag_});
  }

  int flag_ = 0;
};
REGISTER_COMPONENT(GuildFlagSelectNode);

// All flags.
class GuildFlagSelectView final : public View {
 public:
  Text title{*this, "title", Lang::Guild::ChooseFlagTitle};
  Button back{*this, "back", &GuildFlagSelectView::HideView};
  GridList<GuildFlagSelectNode> flags{*this, "flags", {230, 230}, 20};

  void BeginShow(const Args& args) override {
    const Screens::GuildFlagSelectView opened = args;
    const int current = opened.current;
    ids_.clear();
    for (const GuildiconData& row : GetConfigDic<GuildiconData>()) {
      if (row.id > 0) ids_.push_back(row.id);
    }
    flags.Show(static_cast<int>(ids_.size()), [this, current](GuildFlagSelectNode& node, int i) {
      const int id = ids_[i];
      node.InitNode(id, id == current);
    });
  }

 private:
  std::vector<int> ids_;
};
REGISTER_VIEW(GuildFlagSelectView);

// Another name for the guild, for a price.
class GuildRenamePopView final : public View {
 public:
  Text title{*this, "title", Lang::Guild::RenameTitle};
  Button back{*this, "back", &GuildRenamePopView::HideView};
  TextField input{*this, "input", Lang::Guild::RenamePlaceholder};
  Picture priceIcon{*this, "priceIcon"};
  Text price{*this, "price"};
  Button sure{*this, "sure", Lang::Guild::RenameConfirm, &GuildRenamePopView::OnClickSureBtn};

  GuildRenamePopView() { moneyTopInfo_ = {{MoneyType::Diamond}, {false}}; }
  void BeginShow(const Args&) override { input->SetValue({}); }
  void Renew() override { ShowPrice(SingleItem(Arg(GuildArg::kRenameCost)), priceIcon, price); }

 private:
  std::string_view LayoutName() const override { return "ReviseNamePopView"; }
  void OnClickSureBtn() {
    const ItemCount cost = SingleItem(Arg(GuildArg::kRenameCost));
    if (!User().items.Has(cost)) {
      const std::string_view item = Utility::GetLangValueByLine(ConfigUtility::GetItemData(cost.item)->nameTextPath);
      return Tip(Format(Lang::Guild::RenameItemShort.Get(), item));
    }
    if (!AreFine({GuildNameIn(input)})) return;
    GuildModifyNameRequest request;
    request.set_name(input->Value());
    SendHearingRefusals<GuildModifyName>(std::move(request), &GuildRenamePopView::OnRenamed);
  }
  void OnRenamed(const GuildModifyNameResponse& reply, const GuildModifyNameRequest& request) {
    if (!AcceptGuildResult(reply.result(), {viewType(), Screens::GuildSettingView::kType})) return;
    OwnGuild().guildInfo.name = request.name();
    TellHall();
    Tell(GuildViewMsg::SettingNameChange());
    HideView();
  }
};
REGISTER_VIEW(GuildRenamePopView);
