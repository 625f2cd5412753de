#include "base/message_bus.h"
#include "battle/mode/run/theme_race_battle_logic.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/spell.h"
#include "config/tables/themeracesup.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "config/texts/themerace.h"
#include "core/common/screens/equipskillpopview.h"
#include "core/common/screens/themeraceheroview.h"
#include "core/common/screens/themeraceview.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/race.h"
#include "net/messages/race.pb.h"
#include "player/models/race_season.h"
#include "player/rules/races.h"
#include "session/battle_manager.h"
#include "ui/battle/battle_exit.h"
#include "ui/battle/end_panel.h"
#include "ui/framework/back_button.h"
#include "ui/hero/skill_books.h"
#include "ui/parts/card_choice.h"
#include "ui/parts/help_view.h"
#include "ui/parts/props_item.h"
#include "ui/race/theme_race.h"

// What the box of a layer holds. One of it can be taken, or none; then the way on is open.
class ThemeRaceBuffPveView final : public View {
 public:
  Text title{*this, "title", Lang::BattlePve::SupplyPointTitle};
  Text hint{*this, "hint", Lang::BattlePve::ChooseSupplyHint};
  Button closeBtn{*this, "close", &ThemeRaceBuffPveView::Leave};
  PanelOf<CardChoice> cards{*this, "cards"};
  Button hero{*this, "hero", Lang::BattlePve::HeroButton, &ThemeRaceBuffPveView::ShowHero};

  ThemeRaceBuffPveView() { backdrop = Backdrop::World; }

  void BeginShow(const Args&) override {
    GetObject().GetOrAdd<UiBackButtonNode>().canBeClose = false;  // what is left here is gone for good
    const Battle* battle = BattleManager::Instance().battle();
    const ThemeRaceLayerData* layer = battle ? CurLayer(battle->data.race) : nullptr;
    supplies_ = layer ? layer->eventSupIds : std::vector<std::int32_t>();
    std::erase_if(supplies_, [](int id) { return !ConfigUtility::GetThemeracesupData(id); });
    if (supplies_.empty()) return Leave();
    Deal();
  }

 private:
  void Deal() {
    constexpr int kRarity = 4;
    items_.clear();
    std::vector<ChoiceCard> shown;
    for (const int id : supplies_) {
      const auto row = ConfigUtility::GetThemeracesupData(id);
      shown.push_back({.icon = {},
                       .name = std::string(Utility::GetLangValueByLine(row->name)),
                       .text = std::string(Utility::GetLangValueByLine(row->info)),
                       .rarity = kRarity,
                       .addPicture = [this, supply = &*row](Object& place) { AddPieces(place, *supply); }});
    }
    cards->onChosen = [this](int card) { Choose(supplies_[card]); };
    cards->Show(std::move(shown), [this] { return GetApp().renderer.ScreenSize() / 2; });
  }

  // All that it brings, side by side.
  void AddPieces(Object& place, const ThemeracesupData& supply) {
    constexpr float kAlone = 0.9f, kOfSeveral = 0.7f;  // of the place: the card's middle is left for choosing it
    const auto type = ThemeRaceSupplyType(supply.type);
    const bool isSpell = type == ThemeRaceSupplyType::TRST_OTHER_SPELL;
    const std::vector<std::string_view> things = Split(supply.typeArg, isSpell ? ',' : '|').List();
    const float size = place.area.size.x * (things.size() > 1 ? kOfSeveral : kAlone);
    float x = -size * float(things.size() - 1) / 2;
    for (const std::string_view thing : things) {
      Object& part = place.NewChild("Thing");
      part.area = Area::At({0.5f, 0.5f}, {x, 0}, {size, size});
      x += size;
      isSpell ? AddSpell(part, Int(thing)) : AddPiece(part, type, IntList(thing));
    }
  }
  static void AddSpell(Object& place, int id) {
    const auto spell = GetConfigDic<SpellData>().Find(id);
    if (!spell) return;
    AddPicture(place, spell->iconPath,
               [spell] { OpenScreen(Screens::EquipSkillPopView{.group = spell->groupId, .level = spell->level}); });
  }
  // The thing itself, as the hero would have it: what it replaces stands in its text. Its place comes first and its
  // preset last.
  void AddPiece(Object& place, ThemeRaceSupplyType type, const IntList& thing) {
    BattlePlayerData taken;
    ThemeRaceBuild::Take(taken, {.type = type, .paramList = {thing[0], 0}, .tplId = {thing[thing.size() - 1]}});
    for (const EquipInfoData& piece : taken.avatarData.equipDatas) AddItem(place, ThemeRace::PieceOf(piece));
    for (const AvatarBookSkillData& book : taken.avatarData.avatarBookSkillDatas) {
      AddItem(place, ThemeRace::BookOf(book)).onClickItem = [](Item& item) {
        ShowSkillBook({.item = &item, .onlyShow = true});
      };
    }
    for (const BattleServantData& servant : taken.servantDatas) {
      const auto row = GetConfigDic<HeroicsoulData>().Find(servant.tplId);
      if (row) AddPicture(place, row->transformHeadIcon, [servant] { ThemeRace::Explain(servant); });
    }
  }
  PropsItem& AddItem(Object& place, Item item) {
    items_.push_back(std::make_unique<Item>(std::move(item)));
    PropsItem& cell = AddPropsItem(place);
    cell.GetObject().area = Area::Fill();
    cell.SetData({.item = items_.back().get(), .showItemNum = false});
    return cell;
  }
  static void AddPicture(Object& place, std::string_view sprite, std::function<void()> explain) {
    Object& picture = Kit::AddImage(place, "Piece", sprite);
    picture.area = Area::Fill();
    picture.Add<ClickListener>().onClick = [explain = std::move(explain)](const PointerEvent&) { explain(); };
  }

  void Choose(int supply) {
    ThemeStageDumpLayerSupRequest request;
    request.set_choose(std::uint32_t(supply));
    SendTelling<ThemeStageDumpLayerSup>(std::move(request), &ThemeRaceBuffPveView::OnTaken, [this](bool isGranted) {
      if (!isGranted) Deal();
    });
  }
  void OnTaken(const ThemeStageDumpLayerSupResponse& reply) { Answer(ToBagItems(reply.bagitem())); }

  void Leave() { Answer({}); }
  void Answer(std::vector<ThemeRaceBagItem> items) {
    const RaceAnswer answer{.step = RaceAnswer::Step::kSupplies, .items = std::move(items), .supplies = {}};
    BattleManager::Instance().Input({.kind = InputKind::kChoice, .text = WriteJson(answer)});
    HideView();
  }

  void ShowHero() {
    const Battle* battle = BattleManager::Instance().battle();
    if (!battle || battle->data.curPlayers.empty()) return;
    const BattlePlayerData* player = &battle->data.curPlayers.front();
    OpenScreen(Screens::ThemeRaceHeroView{.player = player});
  }

  std::vector<std::int32_t> supplies_;
  std::vector<std::unique_ptr<Item>> items_;  // on the cards
};
REGISTER_VIEW(ThemeRaceBuffPveView);

// A stage is over: its score, the way through the grade, and the next fight or another try.
class ThemeRaceEndView final : public View {
 public:
  Picture words{*this, "words"};
  Text record{*this, "record", Lang::BattlePve::NewRecord};
  Text scoreLabel{*this, "scoreLabel", Lang::BattlePve::ScoreLabel};
  Text score{*this, "score"};
  Text rank{*this, "rank"};
  Text timeLabel{*this, "timeLabel", Lang::BattlePve::TimeLeftLabel};
  Text time{*this, "time"};
  ThemeRaceStages stages{*this, "stages"};
  Text fights{*this, "fights"};
  HelpButton help{*this, "help", Lang::ThemeRace::HelpContent, Lang::ThemeRace::HelpTitle};
  Button save{*this, "save", Lang::BattlePve::SaveAndLeave,
              [](ThemeRaceEndView& view) { LeaveResult(view, Screens::ThemeRaceView::kType); }};
  Button home{*this, "home", Lang::BattlePve::BackToLobby, &ThemeRaceEndView::GoHome};
  Button again{*this, "again", Lang::BattlePve::Again, &ThemeRaceEndView::Again};
  Button next{*this, "next", Lang::BattlePve::NextStage, &ThemeRaceEndView::Next};

  void BeginShow(const Args&) override {
    GetObject().GetOrAdd<UiBackButtonNode>().backTargetObj = &home.GetObject();
    const BattleResult& result = BattleManager::Instance().result;
    const BattleData& fought = Fought();
    const int stage = fought.race.stageIndex;
    ShowOutcome(words, result.hasWin);
    record.Show(result.isNewRecord);
    score.Set(std::to_string(result.themeRaceScore));
    rank.Set(result.themeRaceRank < 1 ? std::string(Lang::ThemeRace::NoRank)
                                      : Format(Lang::BattlePve::CurrentRank.Get(), result.themeRaceRank));
    time.Set(Format(Lang::BattlePve::Seconds.Get(), result.leftSeconds));
    ThemeRaceInfo scores;
    scores.levelInfoList = result.themeRaceLevelInfos;
    stages.Renew(scores, fought.trialGradeId, result.hasWin ? stage + 1 : stage);
    const bool hasNext = stage + 1 < ThemeRace::StagesOf(fought.trialGradeId);
    next.Show(result.hasWin && hasNext);
    again.Show(!result.hasWin);
    const bool isOver = !next.Shown() && !again.Shown();
    home.GetObject().area.position.x = isOver ? -190 : -400;  // the others take the place of a third button
    save.GetObject().area.position.x = isOver ? 190 : -20;
    fights.Show(!isOver);
    fights.Set(Format(Lang::BattlePve::FightsLeft.Get(), OwnThemeRace().fightCount));
  }

 private:
  static const BattleData& Fought() { return BattleManager::Instance().battleRecord().setup.data; }

  void GoHome() {
    BattleManager::Instance().returnView = kNoScreen;
    LeaveResult(*this);
  }
  void Again() { Ask(Fought().race.stageIndex); }
  void Next() { Ask(Fought().race.stageIndex + 1); }
  void Ask(int stage) {
    if (ThemeRace::RefuseWithoutFight()) return;
    ThemeRaceFightStageRequest request;
    request.set_stageindex(std::uint32_t(stage));
    Send<ThemeRaceFightStage>(std::move(request), &ThemeRaceEndView::OnAllowed);
  }

  // After a victory the hero keeps what he took; after a defeat he has what he came with, as the server last told.
  void OnAllowed(const ThemeRaceFightStageResponse& reply, const ThemeRaceFightStageRequest& request) {
    ThemeRaceInfo& race = OwnThemeRace();
    const BattleData fought = Fought();
    const bool hasWon = BattleManager::Instance().result.hasWin;
    const Battle* battle = BattleManager::Instance().battle();
    race.supIdList.assign(reply.suplist().begin(), reply.suplist().end());
    race.curFightStage = int(request.stageindex());
    race.curFightLayer = 1;
    if (!hasWon) {
      race.battlePlayerData = ThemeRace::HeroOfRun();
    } else if (battle && !battle->data.curPlayers.empty()) {
      race.battlePlayerData = battle->data.curPlayers.front();
    }
    ThemeRace::Fight({.grade = fought.trialGradeId,
                      .stage = race.curFightStage,
                      .heroRemains = hasWon ? reply.fightparam() : fought.race.heroRemains});
  }
};
REGISTER_VIEW(ThemeRaceEndView);
