#include "ui/login/login_region_view.h"

#include "base/log.h"
#include "config/cells.h"
#include "config/tables/loginarea.h"
#include "config/text_reference.h"
#include "config/texts/login.h"
#include "core/common/screens/loginregionserverview.h"
#include "core/common/text_checks.h"
#include "core/init_app.h"
#include "engine/app.h"
#include "engine/ui/kit.h"

namespace {
// A region is named by a row of the areas, or by its name itself.
std::string NameOf(const LoginInfo& region) {
  if (!Utility::IsNumeric(region.regionName)) return region.regionName;
  const auto area = GetConfigDic<LoginareaData>().Find(Int(region.regionName));
  return area ? std::string(Utility::GetLangValueByLine(area->nameLangPath)) : region.regionName;
}
}  // namespace

void LoginRegionServerItem::Show(const LoginInfo& region, bool isLast, std::function<void(int)> onChosen) {
  id_ = region.id;
  onChosen_ = std::move(onChosen);
  choose.SetText(NameOf(region));
  last.Show(isLast);
  unworkable.Hide();
  pingValue.Set({});
  ping_.Stop();
  ping_ = StartRoutine(Ping(region.loginAddr));
}

// Half of the time until an answer, whatever it says: also a server that knows no such request is there.
Routine LoginRegionServerItem::Ping(std::string address) {
  constexpr int kUnreachable = -1, kNotFound = 404;
  const double start = GetApp().clock.realTime;
  HttpRequest request{.method = "PUT",
                      .url = address,
                      .body = std::string(2, '\0'),
                      .secure = !InitApp::Instance().Settings().allowPlainHttp};
  const HttpTransfer transfer = HttpClient::Instance().Send(std::move(request));
  while (!transfer.IsDone()) co_await NextFrame();
  const HttpResponse& response = transfer.Response();
  if (response.IsOk() || response.status == kNotFound) {
    ShowPing(static_cast<int>((GetApp().clock.realTime - start) * 1000) / 2);
  } else {
    Log::Warning("protocol:{0} error:{1} code:{2}", address, response.error, response.status);
    ShowPing(kUnreachable);
  }
}

void LoginRegionServerItem::ShowPing(int milliseconds) {
  unworkable.Show(milliseconds < 0);
  pingValue.Set(milliseconds < 0 ? std::string(Lang::Login::Unreachable.Get()) : std::to_string(milliseconds) + "ms");
  pingValue->color = milliseconds < 0     ? Color{0.75f, 0.75f, 0.75f}
                     : milliseconds < 100 ? Color{0, 1, 0}
                     : milliseconds < 300 ? Color{1, 0.6f, 0}
                                          : Color{1, 0, 0};
}

REGISTER_COMPONENT(LoginRegionServerItem);

void LoginRegionServerView::BeginShow(const Args& args) {
  const Screens::LoginRegionServerView opened = args;
  currentId_ = chosenId_ = opened.current;
  lastId_ = opened.last;
  choice_ = *opened.choice;
  ShowRegions();
}

void LoginRegionServerView::ShowRegions() {
  const std::vector<LoginInfo>& all = InitApp::Instance().GetCurServerInfo().loginInfos;
  regions.Show(static_cast<int>(all.size()), [this, &all](LoginRegionServerItem& item, int i) {
    const LoginInfo& region = all[i];
    item.Show(region, region.id == lastId_, [this](int id) { Choose(id); });
    item.ShowSelected(chosenId_);
  });
}

void LoginRegionServerView::Choose(int id) {
  chosenId_ = id;
  for (Object* row : regions->VisibleRows()) row->Get<LoginRegionServerItem>()->ShowSelected(id);
}

void LoginRegionServerView::OnSure() {
  HideView();
  if (chosenId_ == currentId_) return;
  for (const LoginInfo& region : InitApp::Instance().GetCurServerInfo().loginInfos) {
    if (region.id == chosenId_) return choice_.chosen(LoginInfo(region));
  }
}

REGISTER_VIEW(LoginRegionServerView);
