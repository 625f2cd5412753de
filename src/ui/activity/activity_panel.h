#pragma once
#include <string>
#include <string_view>

#include "engine/ui/kit.h"
#include "player/models/activity_model.h"
#include "ui/framework/view.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/placed_picture.h"

// The page of an activity. Its hub (activity_hub.cpp) shows one tab for each activity and, beside the tabs, the page of
// the chosen one. Which page that is, the activity's `viewId` says: it names a template that needs no more than its
// class.
//
//   data/Chinese/UI/View/MainActivityView/Panel/1017.json:
//   {"template": {"components": [{"class": "FundEventActivity"}]}}
class ActivityPanel : public UiPart {
 public:
  // Its tab was chosen. What the server tells of the activity from then on is shown by Renew, and choices stay.
  void Begin(int activity) {
    id_ = activity;
    for (ListWidget* list : GetObject().GetInChildren<ListWidget>(true)) {
      if (list->content) list->ShowStart();
    }
    OnChosen();
    RenewSoon();
  }
  // The currencies above it.
  virtual MoneyTopInfo Money() const { return {{MoneyType::Diamond}, {true}}; }

 protected:
  virtual void OnChosen() {}  // to set what the page begins with, and to ask for what stands nowhere yet

  int Id() const { return id_; }
  const ActivityData& Row() const { return *ConfigUtility::GetActivityData(id_); }
  DateTime EndTime() const;  // or kNoEnd

  // What the server keeps for the page (net/activity_records.h). After a claim the page changes it by itself.
  template <class Record>
  Record PageData() const {
    const ActivitySource* activity = Source();
    return activity ? activity->Json<Record>() : Record{};
  }
  template <class Record>
  void Keep(const Record& data) {
    if (ActivitySource* activity = Source()) activity->jsonData = WriteJson(data);
    RenewSoon();
  }

  // Asks the server for all activities again, as closing a pop-up above them does by itself.
  void UpdateHub() { UpdateHubOf(id_); }
  static void UpdateHubOf(int activity);

 private:
  ActivitySource* Source() const { return OwnActivities().Find(id_); }

  int id_ = 0;
};

// "2d 5h left", as tabs and pages say it.
std::string ActivityTimeText(TimeSpan left);
constexpr std::string_view kTimeIsOver = "00:00:00";

// What stands above a page: its picture, a title, what it is about and how long it lasts.
class ActivityBanner final : public UiPart {
 public:
  static constexpr float kHeight = 216;

  Picture picture{*this, "picture"};
  Node moving{*this, "moving"};       // in place of the picture, where the data has one that moves
  PlacedPicture gift{*this, "gift"};  // what it is about, above both
  Picture words{*this, "words"};      // the title as a picture, where the data has one
  Text title{*this, "heading"};
  Text info{*this, "info"};
  Picture timePlate{*this, "timePlate", "Ui|pill"};
  Text time{*this, "time"};

  void Show(const ActivityData& row, std::string_view titleText, std::string_view infoText);  // references of the row
  void ShowTime(std::string_view text);                                                       // none: nothing

 private:
  void ShowMoving(std::string_view path, std::string_view place);

  std::string_view moves_;
};

class BannerPanel : public ActivityPanel {
 public:
  PanelOf<ActivityBanner> banner{*this, "banner"};
  Every second{*this, 1, &BannerPanel::ShowTime};

  void OnCreate() override;

 protected:
  void ShowBanner(std::string_view titleText, std::string_view infoText);
  virtual std::string TimeText() const;  // empty without an end and behind it
  std::string TimeTextOrZero() const;    // kTimeIsOver then

 private:
  void ShowTime() { banner->ShowTime(TimeText()); }
};
