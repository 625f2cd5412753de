#include <cmath>
#include <vector>

#include "base/messages/battleviewmsg.h"
#include "base/messages/globalmsg.h"
#include "base/messages/lobbyviewmsg.h"
#include "base/messages/settingpopviewmsg.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/marks/bindaccount.h"
#include "config/tables/loginlink.h"
#include "config/text_reference.h"
#include "config/texts/login.h"
#include "config/texts/setting.h"
#include "core/audio_mgr.h"
#include "core/common/app_setting.h"
#include "core/common/date_text.h"
#include "core/common/language_manager.h"
#include "core/common/screens/accountpopview.h"
#include "core/common/screens/bindrewardpopview.h"
#include "core/common/screens/logoutpopview.h"
#include "core/common/time_manager.h"
#include "core/platform.h"
#include "core/resolution_manager.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/protocol/protocol_manager.h"
#include "player/user_info_manager.h"
#include "session/sdk_interface.h"
#include "ui/framework/lists.h"
#include "ui/framework/tab_group.h"
#include "ui/framework/view.h"
#include "ui/parts/red_point.h"

namespace {
enum Page { kControls, kGraphics, kAudio, kLanguage, kAccount, kOther };
constexpr LangText kPages[] = {Lang::Setting::Controls, Lang::Setting::Graphics, Lang::Setting::Audio,
                               Lang::Setting::Language, Lang::Setting::Account,  Lang::Setting::Other};

// The distributor sends such notices, and the player is told since when.
void TellDistributor(SdkMessage message, LangText tip, bool on) {
  const std::string today = DateText(TimeManager::Instance().GetDateTime());
  ScreenManager::Instance().ShowTip(Format(tip.Get(), today));
  SdkInterface::Instance().SendMsg(message, on ? "1" : "0");
}

// A choice of two, which is kept under the key as 0 or 1 and acts at once.
struct Setting {
  Page page;
  const char* key;
  LangText name, off, on;
  void (*apply)(App& app, bool on) = nullptr;  // none: asked for where it counts
  int byDefault = 0;
};
constexpr LangText kOff = Lang::Setting::Off, kOn = Lang::Setting::On;
constexpr Setting kSettings[] = {
    {kControls, "JoystickMove", Lang::Setting::Joystick, Lang::Setting::JoystickFixed, Lang::Setting::JoystickMoving,
     [](App&, bool) { Tell(GlobalMsg::JoystickStateChange()); }},
    {kControls, "FireControlSwitch", Lang::Setting::AimWithFireButton, kOff, kOn,
     [](App&, bool on) { Tell(GlobalMsg::FireControlChange{.isOn = on}); }},

    {kGraphics, "VsyncSwitch", Lang::Setting::VerticalSync, kOff, kOn,
     [](App& app, bool on) { app.renderer.SetVerticalSync(on); }},
    {kGraphics, "HideUiSwitch", Lang::Setting::HideInterface, kOff, kOn,
     [](App&, bool on) {
       on ? Tell(BattleViewMsg::HideUi()) : Tell(BattleViewMsg::ShowUi());
       on ? Tell(LobbyViewMsg::HideUi()) : Tell(LobbyViewMsg::ShowUi());
     }},
    {kGraphics, "HideServantEffectSwitch", Lang::Setting::ServantEffects, kOff, kOn, nullptr, 1},

    {kAudio, "MusicSwitch", Lang::Setting::Music, kOff, kOn,
     [](App&, bool on) {
       AudioMgr::Instance().SetMusicVolume(on ? AudioMgr::kMusicVolume : 0);
       Tell(GlobalMsg::MusicSwitchChange{.isOn = on});
     }},
    {kAudio, "SoundSwitch", Lang::Setting::Sound, kOff, kOn,
     [](App&, bool on) {
       AudioMgr::Instance().SetSoundVolume(on ? AudioMgr::kSoundVolume : 0);
       Tell(GlobalMsg::SoundSwitchChange{.isOn = on});
     }},

    {kOther, "kGameNotify", Lang::Setting::GameNotices, kOff, kOn},
    {kOther, "kPushNotify", Lang::Setting::Notifications, kOff, kOn,
     [](App&, bool on) {
       TellDistributor(SdkMessage::SwitchFcmState,
                       on ? Lang::Setting::NotificationsOn : Lang::Setting::NotificationsOff, on);
     }},
    {kOther, "kNightNotify", Lang::Setting::NightNotifications, kOff, kOn,
     [](App&, bool on) {
       TellDistributor(SdkMessage::SwitchFcmNightState,
                       on ? Lang::Setting::NightNotificationsOn : Lang::Setting::NightNotificationsOff, on);
     }},
};

struct Language {
  int id = 0;
  std::string_view name;
};
std::vector<Language> Languages() {
  std::vector<Language> languages;
  for (std::string_view entry : Split(Arg(GameArg::kLanguageNames), '&')) {
    const int id = Int(NextPart(entry, ','));
    languages.push_back({id, Utility::GetLangValueByLine(entry)});
  }
  return languages;
}

bool IsOfChannel(GameArg channels) { return IntList(Arg(channels)).Contains(SdkInterface::Instance().channelId()); }
}  // namespace

class SettingRow final : public UiPart {
 public:
  Text name{*this, "name"};
  Toggle off{*this, "off", "off", &SettingRow::OnOff};
  Toggle on{*this, "on", "on", &SettingRow::OnOn};

  void OnCreate() override {
    UiPart::OnCreate();
    ToggleGroup& group = GetObject().Add<ToggleGroup>();
    off->group = on->group = &group;
  }

  void Set(const Setting& setting) {
    setting_ = nullptr;  // nothing is chosen by showing it
    name.Set(setting.name.Get());
    off.GetObject().Find("Text")->Get<TextWidget>()->text = setting.off.Get();
    on.GetObject().Find("Text")->Get<TextWidget>()->text = setting.on.Get();
    (GetApp().preferences.GetInt(setting.key, setting.byDefault) > 0 ? on : off)->SetOn(true);
    setting_ = &setting;
  }

 private:
  void OnOff(bool isChosen) { Choose(isChosen, false); }
  void OnOn(bool isChosen) { Choose(isChosen, true); }
  void Choose(bool isChosen, bool value) {
    if (!isChosen || !setting_) return;
    GetApp().preferences.SetInt(setting_->key, value);
    if (setting_->apply) setting_->apply(GetApp(), value);
  }

  const Setting* setting_ = nullptr;
};
REGISTER_COMPONENT(SettingRow);

class SettingLangItem final : public UiPart {
 public:
  Text name{*this, "name"};
  Picture chosen{*this, "chosen", "Ui|tick"};
  Button choose{*this, "choose", " ", &SettingLangItem::OnChoose};  // the whole row

  void Set(const Language& language) {
    id_ = language.id;
    name.Set(language.name);
    chosen.Show(id_ == int(LanguageManager::Instance().currentLanguage()));
  }

 private:
  void OnChoose() {
    if (!chosen.Shown()) Tell(SettingPopViewMsg::ChangeLanguage{.language = id_});
  }
  int id_ = 0;
};
REGISTER_COMPONENT(SettingLangItem);

// A button of the account's page.
class SettingAction final : public UiPart {
 public:
  Button act{*this, "act", &SettingAction::OnAct};
  RedPoint mark{*this, "act/mark", [this] { return isMarked_; }};

  void Set(LangText text, std::function<void()> act_, bool isMarked) {
    act.SetText(text.Get());
    onAct_ = std::move(act_);
    isMarked_ = isMarked;
    mark.Check();
  }

 private:
  void OnAct() { onAct_(); }

  std::function<void()> onAct_;
  bool isMarked_ = false;
};
REGISTER_COMPONENT(SettingAction);

// The player's settings, and what can be done with the account. It is opened from the hall, the profile and battles.
class SettingPopView final : public View {
 public:
  Text title{*this, "title", Lang::Login::ProfileSettings};
  Button back{*this, "back", &SettingPopView::OnBack};
  Tabs pages{*this, "pages", &SettingPopView::OnPage};
  RowList<SettingRow> settings{*this, "settings", 100};
  Text qualityName{*this, "qualityName", Lang::Setting::ImageQuality};
  Slider quality{*this, "quality", &SettingPopView::OnQuality};
  Text qualityValue{*this, "qualityValue"};
  RowList<SettingLangItem> languages{*this, "languages", 100};
  GridList<SettingAction> actions{*this, "actions", {470, 104}, 20};
  Text remark{*this, "remark"};
  On languageChosen{*this, &SettingPopView::OnChangeLanguage};

  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  void OnPage(int page);
  void ShowActions();
  void OnQuality(float value);
  void OnBack();
  void OnChangeLanguage(const SettingPopViewMsg::ChangeLanguage& message);
  void OpenBindReward();

  float qualityRate_ = 1;  // of the display's pixels; counts when the player leaves by the button
};

void SettingPopView::BeginShow(const Args&) {
  qualityRate_ = ResolutionManager::Instance().ResRate();
  std::vector<std::string> names;
  for (const LangText name : kPages) names.emplace_back(name.Get());
  pages->InitTabGroup(names, kControls);
}

void SettingPopView::Renew() {
  if (Tab* tab = pages->GetTab(kAccount)) tab->ShowRedPoint(User().RedTip(Marks::BindAccount));
  if (actions.Shown()) ShowActions();
}

void SettingPopView::OnPage(int page) {
  std::vector<const Setting*> shown;
  for (const Setting& setting : kSettings) {
    if (setting.page == page) shown.push_back(&setting);
  }
  settings.Widget::Show(!shown.empty());
  if (!shown.empty()) {
    settings.Show(int(shown.size()), [shown](SettingRow& row, int i) { row.Set(*shown[i]); });
  }
  for (Widget* part : std::initializer_list<Widget*>{&qualityName, &quality, &qualityValue})
    part->Show(page == kGraphics);
  if (page == kGraphics) {
    quality->SetValueQuietly((qualityRate_ - 0.5f) * 2);
    OnQuality(quality->Value());
  }
  languages.Widget::Show(page == kLanguage);
  if (page == kLanguage) {
    languages.Show(int(Languages().size()), [](SettingLangItem& row, int i) { row.Set(Languages()[i]); });
  }
  actions.Widget::Show(page == kAccount);
  remark.Show(page == kOther);
  remark.Set(Format("{0}\n{1}", Lang::Setting::NightHours.Get(), Lang::Setting::AllowOnPhone.Get()));
  RenewSoon();
}

void SettingPopView::ShowActions() {
  struct Action {
    LangText text;
    std::function<void()> act;
    bool isMarked = false;
  };
  const auto open = [](std::string_view address) {
    return [address] { Platform::Instance().OpenUrl(std::string(address)); };
  };
  const SdkInterface& sdk = SdkInterface::Instance();
  const UserInfoManager& player = User();
  std::vector<Action> list;
  if (IsOfChannel(GameArg::kAccountButtonChannels)) {
    list.push_back({Lang::Setting::AccountCentre,
                    [] { OpenScreen(Screens::AccountPopView{.account = SdkInterface::Instance().logicChannelId()}); }});
  }
  if (IsOfChannel(GameArg::kBindRewardChannels)) {
    list.push_back({Lang::Setting::LinkReward, [this] { OpenBindReward(); }, player.RedTip(Marks::BindAccount)});
  }
  const std::string& service = sdk.settings().customerService;
  if (AppSetting::Instance().IsSwitchOpen(SwitchHandle::kShowCustomerHandle) && !service.empty()) {
    list.push_back({Lang::Setting::CustomerService, open(service)});
  }
  if (const auto links = GetConfigDic<LoginlinkData>().Find(sdk.channelId())) {
    if (!links->userAgreement.empty()) list.push_back({Lang::Setting::UserAgreement, open(links->userAgreement)});
    if (sdk.channelOptions.isShowPrivacyBtn == 1)
      list.push_back({Lang::Setting::PrivacyPolicy, open(links->privacyAgreement)});
  }
  list.push_back({Lang::Setting::LogOut, [this] { LeaveAccount(GetApp().preferences); }});
  list.push_back({Lang::Setting::DeleteAccount, [] { OpenScreen(Screens::LogoutPopView()); }});
  actions.Renew(int(list.size()), [list](SettingAction& cell, int i) {
    const Action& action = list[i];
    cell.Set(action.text, action.act, action.isMarked);
  });
}

void SettingPopView::OpenBindReward() {
  if (User().hasGetBindAccountReward) return ScreenManager::Instance().ShowTip(Lang::Setting::LinkRewardTaken.Get());
  OpenScreen(Screens::BindRewardPopView());
}

void SettingPopView::OnQuality(float value) {
  qualityRate_ = value * 0.5f + 0.5f;
  qualityValue.Set(std::to_string(int(qualityRate_ * 100)));
}

void SettingPopView::OnBack() {
  GetApp().preferences.SetInt("ResolutionIntValue", int(std::nearbyint(qualityRate_ * 100)));
  ResolutionManager::Instance().SetResPercent(qualityRate_);
  HideView();
}

void SettingPopView::OnChangeLanguage(const SettingPopViewMsg::ChangeLanguage& message) {
  const int id = message.language;
  if (id == int(LanguageManager::Instance().currentLanguage())) return;
  std::string_view name;
  for (const Language& language : Languages()) {
    if (language.id == id || name.empty()) name = language.name;
  }
  ScreenManager::Instance().ShowDialog(Format(Lang::Setting::ChangeLanguage.Get(), name),
                                       [id, &preferences = GetApp().preferences] {
                                         LanguageManager::Instance().SetCurrentLanguage(LanguageTypeEnum(id));
                                         LeaveGame(preferences);
                                       });
}
REGISTER_VIEW(SettingPopView);
