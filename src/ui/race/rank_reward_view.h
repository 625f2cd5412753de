#pragma once
#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "config/texts/themerace.h"
#include "core/common/screens/activityrankrewardpopview.h"
#include "ui/framework/view.h"
#include "ui/parts/item_cells.h"

// The places of a ranking that earn the same.
class RankRewardRow final : public UiPart {
 public:
  static constexpr float kHeight = 128;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture medal{*this, "medal"};
  Text places{*this, "places"};
  ItemCells rewards{*this, "rewards", {104, 104}, 12};

  RankRewardRow() { rewards.centred = false; }
  void Show(int lastPlace, std::string_view label, std::string_view reward, bool isOwn);
};

// What a ranking brings, place by place, and what the player's own place would. Each ranking has a table of its own,
// all with the same columns.
//
//   class FightRaceRankRewardView final : public RankRewardView<BattlearenarankData>
//   {
//    public:
//     FightRaceRankRewardView() : RankRewardView(Lang::BattleArena::RankRewardTitle, Lang::BattleArena::MyRankLabel) {}
//     int OwnRank() const override { return OwnArena().rank; }
//   };
//   REGISTER_VIEW(FightRaceRankRewardView);
template <class Row>
class RankRewardView : public View {
 public:
  Text title{*this, "title"};
  Button close{*this, "close", &RankRewardView::HideView};
  RowList<RankRewardRow> brackets{*this, "brackets", RankRewardRow::kHeight};
  Picture ownCard{*this, "own", "Ui|cardChosen"};
  Text ownLabel{*this, "own/label"};
  Text ownPlace{*this, "own/place"};
  ItemCells ownRewards{*this, "own/rewards", {104, 104}, 12};

  void OnCreate() override {
    View::OnCreate();
    title.Set(title_.Get());
    ownLabel.Set(ownTitle_.Get());
  }

  void BeginShow(const Args& args) override {
    const Screens::ActivityRankRewardPopView opened = args;  // the other rankings open with the same
    rows_.clear();
    for (const Row& row : GetConfigDic<Row>()) {
      if (row.groupId == opened.group) rows_.push_back(&row);
    }
    if (isSortedById_) std::ranges::sort(rows_, {}, &Row::id);
  }
  void Renew() override {
    const int rank = OwnRank();
    const auto found = std::ranges::find_if(rows_, [rank](const Row* row) { return rank > 0 && row->rank >= rank; });
    own_ = found == rows_.end() ? nullptr : *found;
    brackets.Renew(int(rows_.size()), [this](RankRewardRow& line, int i) {
      const Row& row = *rows_[i];
      line.Show(row.rank, row.rewardSort, row.rewardShow, &row == own_);
    });
    const std::string place = OwnText(rank, own_ != nullptr);
    ownCard.Show(!place.empty());
    ownPlace.Set(place);
    ownRewards.Show(own_ != nullptr);
    if (own_) ownRewards.ShowItems(own_->rewardShow);
  }

 protected:
  RankRewardView(LangText title, LangText ownTitle) : title_(title), ownTitle_(ownTitle) {}
  bool isSortedById_ = false;  // else as the table has them
  std::string_view LayoutName() const override { return "RankRewardView"; }

  virtual int OwnRank() const = 0;  // 0: none
  // An empty one hides all about the player's own place.
  virtual std::string OwnText(int rank, bool hasReward) const {
    return hasReward ? Format(Lang::ThemeRace::MyRankValue.Get(), rank) : std::string(Lang::ThemeRace::NoReward);
  }

 private:
  LangText title_, ownTitle_;
  std::vector<const Row*> rows_;
  const Row* own_ = nullptr;  // that covers the player's place
};
