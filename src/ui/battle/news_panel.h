#pragma once
#include <deque>
#include <set>
#include <string>

#include "base/messages/battleviewmsg.h"
#include "base/messages/triggermsg.h"
#include "ui/framework/view.h"

// What has just come, in a line at the left edge below the blessings: a servant's help, a series of blessings, loot.
// Several come one after another, and each goes by itself.
class NewsPanel final : public UiPart {
 public:
  Node line{*this, "line"};
  Picture back{*this, "line/back", "Ui|glass"};
  Picture icon{*this, "line/icon"};
  Text title{*this, "line/heading"};
  Text text{*this, "line/text"};
  Picture quality{*this, "line/quality"};

  On servant{*this, &NewsPanel::OnShowServantEffectMsg};
  On extra{*this, &NewsPanel::OnShowRogueExtraBuffMsg};

  void OnCreate() override;
  void OnFrame() override;
  void TellLoot(const Item& item);

  bool isBelowTip = false;  // which takes the place

 private:
  struct News {
    std::string icon, title, text;
    float seconds = 2;
    std::string back = "Ui|glass", quality{};
  };
  void OnShowServantEffectMsg(const TriggerMsg::ShowServantEffect& message);
  void OnShowRogueExtraBuffMsg(const BattleViewMsg::ShowRogueExtraBuff& message);
  void Tell(News news);

  std::deque<News> waiting_;
  std::set<int> toldBuffs_;
  float left_ = 0;            // seconds
  float home_ = 0, top_ = 0;  // where the line stands
};
