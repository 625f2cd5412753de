#include "config/tables/battlearenaseason.h"
#include "config/tables/battlearenastage.h"
#include "config/tables/battlearenatimeline.h"
#include "config/tables/map.h"
#include "net/messages/race.pb.h"
#include "player/models/race_season.h"
#include "ui/race/arena.h"
#include "ui/race/season_view.h"

// The arena: its ranking, the player's own defence, and the ways to set another one and to attack.
class FightRaceView final : public SeasonView {
 public:
  Button records{*this, "records", Lang::Battlearena(4), &FightRaceView::Open<ViewType::FightRaceRecordView>};
  Button shop{*this, "shop", Lang::Shopinfo(19), [](FightRaceView&) {
                constexpr int kRaceShop = int(ShopType::RaceShop);
                OpenScreen(ViewType::ShopView, kRaceShop);
              }};
  Text defenceLabel{*this, "open/defenceLabel", Lang::Battlearena(7)};
  Text defence{*this, "open/defence"};
  Button setDefence{*this, "open/setDefence", Lang::Battlearena(5),
                    &FightRaceView::Open<ViewType::FightRaceDefendView>};
  Button attack{*this, "open/attack", Lang::Battlearena(6), &FightRaceView::Open<ViewType::FightRaceEnemyView>};
  HelpButton help{*this, "help", Lang::Battlearena(57), Lang::Battlearena(56)};

  FightRaceView()
      : SeasonView(ViewType::FightRaceView, ViewType::FightRaceRankRewardView, ViewType::FightRaceTaskView,
                   TipPlace::FightRaceTask) {}

 protected:
  FightRaceInfo& Season() override { return OwnArena(); }

  Titles GetTitles() const override { return TitlesOf<BattlearenaseasonData, BattlearenatimelineData>(OwnArena()); }

  void Ask(bool isFirst) override {
    BattleArenaGetInfoRequest request;
    request.set_id(1);
    if (isFirst) return OpenWith<BattleArenaGetInfo>(std::move(request), &FightRaceView::OnInfo);
    Send<BattleArenaGetInfo>(std::move(request), &FightRaceView::OnInfo, false);
  }

  std::string NoteOf(const RaceSeason::RankInfo& rank) const override {
    return rank.look.fightTplId != 0 ? ArenaStage::NameOf(rank.look.fightTplId) : std::string();
  }

  void Fill() override {
    const FightRaceInfo& info = Season();
    ownScore.Set(Format(Lang::Themerace(34).Get(), info.score));
    defence.Set(Format(Lang::Battlearena(1).Get(), ArenaStage::NameOf(info.stage.tplId), info.score));
  }

 private:
  void OnInfo(const BattleArenaGetInfoResponse& reply) {
    Season().InitData(reply);
    RenewSoon();
  }
  template <ViewType kView>
  void Open() {
    OpenScreen(kView);
  }
};
REGISTER_VIEW(FightRaceView);
