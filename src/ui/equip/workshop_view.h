#pragma once
#include <span>

#include "ui/framework/lists.h"
#include "ui/parts/help_view.h"
#include "ui/parts/page.h"

enum class GuideLevelP : std::int32_t;

// What can be done in a building of the lobby.
struct Workshop {
  std::string_view name, icon;
  LangText label, info;
  ViewType view;
  GuideLevelP function = {};  // that must be open, if any
};

class WorkshopCard final : public UiPart {
 public:
  static constexpr Vec2f kSize{760, 164};

  Picture card{*this, "card", "Ui|card"};
  Picture disc{*this, "disc", "Ui|buttonRound"};
  Picture icon{*this, "disc/icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};
  Picture lock{*this, "lock", "Ui|lock"};

  void Set(const Workshop& workshop);
};

// A building from within: what it is, its level, and the ways to its workshops.
class WorkshopHub : public View {
 public:
  struct Content {
    std::string_view building;  // its picture
    LangText heading, slogan, level, helpText, helpTitle;
    std::span<const Workshop> workshops;
    Vec2f card = WorkshopCard::kSize;
  };

  PanelOf<PageStage> stage{*this, "stage"};
  Button back;
  Text heading;
  HelpButton help;
  Text level{*this, "level"};
  Text slogan;
  GridList<WorkshopCard> workshops;

  explicit WorkshopHub(const Content& content);
  void BeginShow(const Args& args) override;
  void Renew() override;

 protected:
  std::string_view LayoutName() const override { return "WorkshopHub"; }

 private:
  const Content& content_;
};
