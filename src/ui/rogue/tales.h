#pragma once
#include <functional>
#include <string>
#include <vector>

#include "config/tables/soulstorytask.h"
#include "config/texts/servant.h"
#include "config/texts/soultask.h"
#include "player/models/task_model.h"
#include "ui/framework/lists.h"
#include "ui/framework/view.h"
#include "ui/parts/placed_picture.h"

namespace Messages {
class GetSoulStoryTaskRewardResponse;
}

// The tales of servants: tasks along the runs, one after another, each of which ends with a new servant.

// A servant of a tale: known, to be met next, or still a stranger.
class SoulStorySlot final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture chosen{*this, "chosen", "Ui|glow"};
  Picture disc{*this, "disc", "Ui|disc"};
  Picture icon{*this, "icon"};
  Picture finished{*this, "finished", "Ui|tick"};
  Text name{*this, "name"};

  std::function<void()> onClick;

  void Show(const SoulstorytaskData& tale);
  void OnCreate() override;
};

// The tales of one world. The current one can be opened, and beside them a touch leads to those of all worlds.
class SoulStoryTaskNode final : public UiPart {
 public:
  Picture plate{*this, "plate", "Ui|glass"};
  Text heading{*this, "heading"};
  Picture more{*this, "more", "Ui|right"};
  GridList<SoulStorySlot> slots{*this, "slots", {174, 150}, 10};

  void OnCreate() override;
  void InitNode(int group);  // hidden where the world has none

 private:
  void OnTale(const SoulstorytaskData& tale);

  std::vector<const SoulstorytaskData*> tales_;
};

// The current tale. It leads to the run in which it goes on, and gives the servant in the end.
class SoulStoryDetails final : public UiPart {
 public:
  Text title{*this, "title"};
  PlacedPicture picture{*this, "picture"};
  Picture frame{*this, "frame", "Journey|viewFrame"};
  Picture servant{*this, "servant"};
  Button search{*this, "search", Lang::SoulTask::GoSearch, &SoulStoryDetails::Search};
  Button meet{*this, "meet", Lang::SoulTask::Meet, &SoulStoryDetails::Meet};
  Button look{*this, "look", Lang::Servant::About, &SoulStoryDetails::Look};
  Button close{*this, "close", &SoulStoryDetails::Close};

  void Show(const SoulstorytaskData& tale);
  void Renew() override;

 private:
  void Close() { GetObject().SetActive(false); }
  void Look();
  void Search();
  void Meet();
  void OnMet(const Messages::GetSoulStoryTaskRewardResponse& reply);

  const SoulstorytaskData* tale_ = nullptr;
};
