#include <algorithm>
#include <cmath>
#include <string>

#include "base/messages/guildviewmsg.h"
#include "base/text.h"
#include "config/cells.h"
#include "config/texts/guild.h"
#include "core/common/screens/guildflagselectview.h"
#include "core/common/screens/guildhallview.h"
#include "core/common/screens/guildrenamepopview.h"
#include "core/screen_manager.h"
#include "net/commands/guild.h"
#include "net/messages/guild.pb.h"
#include "player/models/guild_model.h"
#include "ui/framework/back_button.h"
#include "ui/guild/guild_page.h"

// What the leader and the officers decide. Flag, notice, level and who joins how go to the server together, when the
// screen is left.
class GuildSettingView final : public GuildPage {
 public:
  Button back{*this, "back", &GuildSettingView::OnClickBackBtn};
  Text title{*this, "title", Lang::Guild::SettingsButton};

  Picture card{*this, "card", "Ui|panel"};
  Picture glow{*this, "glow", "Ui|glow"};
  Picture flag{*this, "flag"};
  Button changeFlag{*this, "changeFlag", Lang::Guild::SettingFlag, &GuildSettingView::OnClickChangeIconBtn};
  Text nameLabel{*this, "nameLabel", Lang::Guild::SettingName};
  PlainText name{*this, "name"};
  Button rename{*this, "rename", " ", [](GuildSettingView&) { OpenScreen(Screens::GuildRenamePopView()); }};
  Picture pencil{*this, "rename/icon", "Ui|pencil"};

  Picture rules{*this, "rules", "Ui|panel"};
  Text noticeLabel{*this, "noticeLabel", Lang::Guild::SettingNotice};
  TextField notice{*this, "notice", Lang::Guild::DefaultNotice};
  Text levelLabel{*this, "levelLabel", Lang::Guild::SettingJoinLevel};
  Button less{*this, "less", " ", [](GuildSettingView& view) { view.ChangeLevel(-1); }};
  Picture minus{*this, "less/icon", "Ui|minus"};
  Slider slider{*this, "slider"};
  Button more{*this, "more", " ", [](GuildSettingView& view) { view.ChangeLevel(1); }};
  Picture plus{*this, "more/icon", "Ui|plus"};
  Text level{*this, "level"};
  Toggle automatic{*this, "automatic", Lang::Guild::SettingAutoApprove, &GuildSettingView::OnAutomatic};
  Toggle manual{*this, "manual", Lang::Guild::SettingManualApprove, &GuildSettingView::OnManual};

  Button disband{*this, "disband", Lang::Guild::SettingDisband, &GuildSettingView::OnClickDisbandBtn};
  Text disbandTime{*this, "disbandTime"};
  Button cancelDisband{*this, "cancelDisband", Lang::Guild::SettingCancelDisband, &GuildSettingView::OnClickCancelBtn};

  On flagChosen{*this, &GuildSettingView::OnFlag};
  Every tick{*this, 1, &GuildSettingView::OnTick};

  void OnCreate() override;
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  struct Settings {
    std::int32_t flag = 0;
    std::string notice;
    std::uint32_t neededLevel = 1;
    ApproveType approval{};
    bool operator==(const Settings&) const = default;
  };
  static Settings OfGuild() {
    const GuildInfo& guild = OwnGuild().guildInfo;
    return {guild.iconTplId, guild.notice, guild.conditionLv, guild.approveType};
  }
  static int HighestLevel() { return Int(Arg(GameArg::kGuardianMaxLevel)); }

  void OnFlag(const GuildViewMsg::SettingFlagChange& message) {
    if (!GetObject().Active()) return;  // it was chosen for another guild
    chosen_.flag = message.flag;
    RenewSoon();
  }
  void OnClickChangeIconBtn() { OpenScreen(Screens::GuildFlagSelectView{.current = chosen_.flag}); }
  void OnNotice();
  void ChangeLevel(int by);
  void ShowLevel() { level.Set(Format(Lang::Guild::Level.Get(), chosen_.neededLevel)); }
  void OnAutomatic(bool isOn) {
    if (isOn) chosen_.approval = ApproveType::Auto;
  }
  void OnManual(bool isOn) {
    if (isOn) chosen_.approval = ApproveType::Manual;
  }

  void OnClickBackBtn();
  void OnSaved(const GuildModifySettingResponse& reply) {
    if (AcceptGuildResult(reply.result(), {viewType()})) {
      OwnGuild().RequestGuildInfo(Bind<&GuildSettingView::OnGuild>(this));
    }
  }
  void OnGuild() {
    TellHall();
    HideView();
  }

  void OnClickDisbandBtn() {
    ScreenManager::Instance().ShowDialog(Lang::Guild::DisbandQuestion.Get(),
                                         Bind<&GuildSettingView::RequestDisband>(this));
  }
  void RequestDisband() { Send<GuildDisband>({}, &GuildSettingView::OnDisband); }
  void OnDisband(const GuildDisbandResponse& reply) { OwnGuild().dissTimeStamp = reply.disbandcdtime(); }
  void OnClickCancelBtn() { Send<GuildCancelDisband>({}, &GuildSettingView::OnCancelled); }
  void OnCancelled() { OwnGuild().dissTimeStamp = 0; }
  void ShowCountDown();
  void OnTick();

  Settings begun_, chosen_;  // when the screen opened, and now
};
REGISTER_VIEW(GuildSettingView);

void GuildSettingView::OnCreate() {
  GuildPage::OnCreate();
  auto& one = GetObject().Add<ToggleGroup>();  // of the two
  automatic->group = manual->group = &one;
  notice->onEndEdit = [this](const std::string&) { OnNotice(); };
  slider->onRelease = [this](float share) {
    chosen_.neededLevel = static_cast<std::uint32_t>(std::lrint(share * float(HighestLevel() - 1) + 1));
    ShowLevel();
  };
  GetObject().GetOrAdd<UiBackButtonNode>().backTargetObj = &back.GetObject();
}

void GuildSettingView::BeginShow(const Args&) {
  chosen_ = OfGuild();
  notice->SetValue(chosen_.notice);
  ChangeLevel(0);
  automatic->SetOnQuietly(chosen_.approval == ApproveType::Auto);
  manual->SetOnQuietly(chosen_.approval == ApproveType::Manual);
  begun_ = chosen_;
}

void GuildSettingView::Renew() {
  name.Set(OwnGuild().guildInfo.name);
  ShowFlag(flag, chosen_.flag);
  const bool isLeader = OwnGuild().guildPost == GuildPost::Chairman, isEnding = OwnGuild().dissTimeStamp != 0;
  disband.Show(isLeader && !isEnding);
  cancelDisband.Show(isLeader && isEnding);
  disbandTime.Show(isLeader && isEnding);
  ShowCountDown();
}

void GuildSettingView::OnNotice() {
  if (AreFine({GuildNoticeIn(notice)})) {
    chosen_.notice = notice->Value();
  } else if (notice->Value().empty()) {
    notice->SetValue(chosen_.notice);
  }
}

void GuildSettingView::ChangeLevel(int by) {
  const int highest = HighestLevel();
  chosen_.neededLevel = static_cast<std::uint32_t>(std::clamp(static_cast<int>(chosen_.neededLevel) + by, 1, highest));
  slider->SetValueQuietly(highest > 1 ? float(chosen_.neededLevel - 1) / float(highest - 1) : 1);
  ShowLevel();
}

// What the player left alone stays as somebody else may have set it meanwhile.
void GuildSettingView::OnClickBackBtn() {
  if (chosen_ == begun_) return HideView();
  const auto wanted = [this, now = OfGuild()](auto setting) {
    return chosen_.*setting == begun_.*setting ? now.*setting : chosen_.*setting;
  };
  GuildModifySettingRequest request;
  request.set_pic(static_cast<std::uint32_t>(wanted(&Settings::flag)));
  request.set_notice(wanted(&Settings::notice));
  request.set_needlevel(wanted(&Settings::neededLevel));
  request.set_autoagree(wanted(&Settings::approval) == ApproveType::Auto);
  SendHearingRefusals<GuildModifySetting>(std::move(request), &GuildSettingView::OnSaved);
}

// It lasts a whole day, so all hours count.
void GuildSettingView::ShowCountDown() {
  const TimeSpan left = std::max(LeftUntil(OwnGuild().dissTimeStamp), TimeSpan());
  disbandTime.Set(Format("{0:D2}:{1:D2}:{2:D2}", left.TotalHours(), left.Minutes(), left.Seconds()));
}

void GuildSettingView::OnTick() {
  const std::uint64_t end = OwnGuild().dissTimeStamp;
  if (OwnGuild().guildPost != GuildPost::Chairman || end == 0) return;
  if (LeftUntil(end) >= TimeSpan()) return ShowCountDown();
  HideView();
  CloseScreen(Screens::GuildHallView());
}
