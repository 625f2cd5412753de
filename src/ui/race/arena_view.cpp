#include "config/enums/shoptype.h"
#include "config/marks/fightracetask.h"
#include "config/tables/battlearenaseason.h"
#include "config/tables/battlearenastage.h"
#include "config/tables/battlearenatimeline.h"
#include "config/tables/map.h"
#include "config/texts/battlearena.h"
#include "config/texts/shopinfo.h"
#include "config/texts/themerace.h"
#include "core/common/screens/fightracedefendview.h"
#include "core/common/screens/fightraceenemyview.h"
#include "core/common/screens/fightracerankrewardview.h"
#include "core/common/screens/fightracerecordview.h"
#include "core/common/screens/fightracetaskview.h"
#include "core/common/screens/shopview.h"
#include "net/commands/race.h"
#include "net/messages/race.pb.h"
#include "player/models/race_season.h"
#include "ui/race/arena.h"
#include "ui/race/season_view.h"

// The arena: its ranking, the player's own defence, and the ways to set another one and to attack.
class FightRaceView final : public SeasonView {
 public:
  Button records{*this, "records", Lang::BattleArena::RecordButton, &FightRaceView::Open<Screens::FightRaceRecordView>};
  Button shop{*this, "shop", Lang::ShopInfo::VersusShop, [](FightRaceView&) {
                constexpr int kRaceShop = int(ShopType::RaceShop);
                OpenScreen(Screens::ShopView{.page = kRaceShop});
              }};
  Text defenceLabel{*this, "open/defenceLabel", Lang::BattleArena::MyDefenceLabel};
  Text defence{*this, "open/defence"};
  Button setDefence{*this, "open/setDefence", Lang::BattleArena::SetDefenceButton,
                    &FightRaceView::Open<Screens::FightRaceDefendView>};
  Button attack{*this, "open/attack", Lang::BattleArena::ChooseOpponentButton,
                &FightRaceView::Open<Screens::FightRaceEnemyView>};
  HelpButton help{*this, "help", Lang::BattleArena::ArenaHelp, Lang::BattleArena::ArenaHelpTitle};

  FightRaceView()
      : SeasonView(Screens::FightRaceRankRewardView::kType, Screens::FightRaceTaskView::kType, Marks::FightRaceTask) {}

 protected:
  FightRaceInfo& Season() override { return OwnArena(); }

  Titles GetTitles() const override { return TitlesOf<BattlearenaseasonData, BattlearenatimelineData>(OwnArena()); }
  LangText FightsLeft() const override { return Lang::BattleArena::AttacksLeft; }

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
    ownScore.Set(Format(Lang::ThemeRace::Score.Get(), info.score));
    defence.Set(Format(Lang::BattleArena::OwnDefence.Get(), ArenaStage::NameOf(info.stage.tplId), info.score));
  }

 private:
  void OnInfo(const BattleArenaGetInfoResponse& reply) {
    Season().InitData(reply);
    RenewSoon();
  }
  template <class Screen>
  void Open() {
    OpenScreen(Screen());
  }
};
REGISTER_VIEW(FightRaceView);
