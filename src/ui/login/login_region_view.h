#pragma once
#include <functional>
#include <optional>

#include "base/http.h"
#include "config/server_list.h"
#include "config/texts/login.h"
#include "ui/framework/view.h"

// What is done with the region that the player confirms.
struct RegionChoice {
  std::function<void(const LoginInfo&)> chosen;
};

// A region, and how long its server takes to answer.
class LoginRegionServerItem final : public UiPart {
 public:
  Button choose{*this, "name", &LoginRegionServerItem::OnChoose};
  Text last{*this, "last", Lang::Login::LastRegion};
  Text pingValue{*this, "ping"};
  Picture unworkable{*this, "unworkable", "Ui|close"};
  Picture selected{*this, "selected", "Ui|tick"};

  void Show(const LoginInfo& region, bool isLast, std::function<void(int)> onChosen);
  void ShowSelected(int id) { selected.Show(id == id_); }
  void OnDisable() override { ping_ = {}; }

 private:
  Routine Ping(std::string address);
  void ShowPing(int milliseconds);
  void OnChoose() { onChosen_(id_); }

  int id_ = 0;
  std::function<void(int)> onChosen_;
  RoutineHandle ping_;
};

// Lets the player log in through another region. Arguments: the current region's id, that of the last login, and a
// RegionChoice.
class LoginRegionServerView final : public View {
 public:
  Text title{*this, "title", Lang::Login::RegionTitle};
  Button back{*this, "back", &LoginRegionServerView::HideView};
  RowList<LoginRegionServerItem> regions{*this, "regions"};
  Button sure{*this, "sure", Lang::Login::Confirm, &LoginRegionServerView::OnSure};
  Button refresh{*this, "refresh", " ", &LoginRegionServerView::ShowRegions};
  Picture refreshIcon{*this, "refresh/icon", "Ui|refresh"};

  void BeginShow(const Args& args) override;

 private:
  void ShowRegions();
  void Choose(int id);
  void OnSure();

  int currentId_ = 0, lastId_ = 0, chosenId_ = 0;
  RegionChoice choice_;
};
