#include <algorithm>
#include <array>

#include "base/messages/runeviewmsg.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/item.h"
#include "config/tables/runelist.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "core/common/screens/equipskillpopview.h"
#include "core/common/screens/runeinfopopview.h"
#include "core/scene_load_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/user_info_manager.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/help_view.h"
#include "ui/parts/props_tip_view.h"
#include "ui/rewards/rewards.h"
#include "ui/weapon/rune_table.h"

// Spare runes melt into a new one. Nothing is sent before the player wants it.
class RuneFurnaceView final : public View {
 public:
  Text title{*this, "title", Lang::HeroInfo::RuneFurnace};
  HelpButton help{*this, "help", Lang::HeroInfo::FurnaceHelp, Lang::HeroInfo::FurnaceHelpTitle};
  PanelOf<RuneTable> table{*this, "table"};
  Button melt{*this, "melt", Lang::HeroInfo::FurnaceSmelt, &RuneFurnaceView::Melt};
  Button close{*this, "close", &RuneFurnaceView::HideView};

  void OnCreate() override {
    View::OnCreate();
    table->onPut = [this](std::uint64_t id, RuneCell cell) { Put(id, cell); };
    table->onTakeOff = [this](std::uint64_t id) {
      std::erase_if(inside_, [id](const RuneTable::Placed& rune) { return rune.id == id; });
      RenewSoon();
    };
    table->onBack = [this] { RenewSoon(); };
  }

  void BeginShow(const Args&) override {
    inside_.clear();
    board_ = RuneBoard(User().runeModel->runeSmelterShape, Arg(RuneArg::kRuneSmelters));
  }
  void Renew() override {
    table->Show(board_, inside_);
    Kit::SetLook(*melt, inside_.empty() ? Kit::Look::Normal : Kit::Look::Accent);
  }

  void HideView() override {
    View::HideView();
    inside_.clear();
    Tell(RuneViewMsg::HideSmelterView());
  }

 private:
  void Put(std::uint64_t id, RuneCell cell) {
    const auto& owned = User().playerInfo.ownWeaponRuneList;
    const int rune = std::ranges::find(owned, id, &WeaponRuneData::dataId)->tplId;
    std::erase_if(inside_, [id](const RuneTable::Placed& other) { return other.id == id; });
    inside_.push_back({id, rune, cell});
    table->Flash(id);
    RenewSoon();
  }

  void Melt() {
    if (inside_.empty()) return;
    RuneFurnaceRequest request;
    for (const RuneTable::Placed& rune : inside_) request.add_runeidlist(rune.id);
    Send<RuneFurnace>(std::move(request), &RuneFurnaceView::OnMolten);
  }
  void OnMolten(const RuneFurnaceResponse& reply) {
    inside_.clear();
    board_.OpenAll();  // until the screen opens again
    ShowRewardList(reply.dropdata());
  }

  RuneBoard board_;
  std::vector<RuneTable::Placed> inside_;
};
REGISTER_VIEW(RuneFurnaceView);

// What a rune does, and where it is found.
class RuneInfoPopView final : public View {
 public:
  Node shape{*this, "shape"};
  Text name{*this, "name"};
  Text quality{*this, "quality"};
  Button spell{*this, "spell", " ", &RuneInfoPopView::ShowLevels};
  Text info{*this, "info"};
  Text waysTitle{*this, "waysTitle", Lang::HeroInfo::HowToGet};
  RowList<NavigationItem> ways{*this, "ways"};
  Button close{*this, "close", &RuneInfoPopView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::RuneInfoPopView opened = args;
    Fill(opened.rune);
  }
  void UpdateView(const Args& args) override {
    const Screens::RuneInfoPopView opened = args;
    Fill(opened.rune);
  }

 private:
  void Fill(int rune) {
    const auto item = ConfigUtility::GetItemData(rune);
    name.Set(Utility::GetLangValueByLine(item->nameTextPath));
    name->color = UiConfig::QualityColor(item->quality);
    quality.Set(Utility::GetLangValueByLine(item->briefTextPath.empty() ? item->infoTextPath : item->briefTextPath));
    ShowShape(rune);
    spell_ = &*ConfigUtility::GetSpellData(ConfigUtility::GetRunelistData(rune)->spellId);
    spell.SetText(Format("{0}  {1}", Utility::GetLangValueByLine(spell_->nameTextPath),
                         Format(Lang::HeroInfo::BookLevel.Get(), spell_->level)));
    info.Set(Utility::GetLangValueByLine(spell_->infoTextPath));

    const IntList production(item->production);
    const bool hasWays = !production.empty() && SceneLoadManager::Instance().GetCurSceneName() != kBattleScene;
    waysTitle.Show(hasWays);
    ways.GetObject().SetActive(hasWays);
    if (hasWays)
      ways.Renew(production.size(), [production](NavigationItem& way, int i) { way.InitItem(production[i]); });
  }

  // In the middle of its place.
  void ShowShape(int rune) {
    constexpr float kCell = 72;
    Object& place = shape.GetObject();
    place.DestroyChildren();
    RuneCell least, most;
    for (const RuneCell cell : ShapeOf(rune)) {
      least = {std::min(least.x, cell.x), std::min(least.y, cell.y)};
      most = {std::max(most.x, cell.x), std::max(most.y, cell.y)};
    }
    Object& piece = place.NewChild("rune");
    const Vec2f middle{static_cast<float>(least.x + most.x) / 2, static_cast<float>(least.y + most.y) / 2};
    piece.area = Area::At({0.5f, 0.5f}, {-middle.x * kCell, middle.y * kCell}, {kCell, kCell});
    piece.Add<RunePiece>().Show(rune, kCell);
  }

  void ShowLevels() {
    if (spell_->groupId == 0) return;
    OpenScreen(Screens::EquipSkillPopView{.group = spell_->groupId, .level = spell_->level});
  }

  const SpellData* spell_ = nullptr;
};
REGISTER_VIEW(RuneInfoPopView);

class RuneHelpNode final : public UiPart {
 public:
  static constexpr bool kHasCard = false;
  Picture icon{*this, "icon"};
  Text grade{*this, "grade"};
};
REGISTER_COMPONENT(RuneHelpNode);

// Where the experience of runes comes from: the highest grades of the hero's equipment positions.
class RuneHelpPopView final : public View {
 public:
  Text title{*this, "title", Lang::HeroInfo::RuneHelpTitle};
  Text info{*this, "info", Lang::HeroInfo::RuneHelpInfo};
  Text slots{*this, "slots", Lang::HeroInfo::RuneHelpSlot};
  Text grades{*this, "grades", Lang::HeroInfo::RuneHelpGrade};
  GridList<RuneHelpNode> list{*this, "list", {190, 96}, 8};
  Button close{*this, "close", &RuneHelpPopView::HideView};

  void Renew() override {
    static constexpr std::array<std::uint32_t, 8> kPositions{1, 2, 4, 5, 6, 7, 8, 9};
    list.Renew(kPositions.size(), [this](RuneHelpNode& node, int i) {
      const auto& reached = User().playerInfo.selectAvatar()->equipMaxGradeDatas;
      const auto slot = std::ranges::find(reached, kPositions[i], &AvatarData::EquipMaxGradeData::pos);
      node.icon.Set(GetApp().assets.LoadSprite(Format("2023PointIcon|HeroItem0{0}_Now", kPositions[i])));
      node.grade.Set(std::to_string(slot == reached.end() ? 0 : slot->grade));
    });
  }
};
REGISTER_VIEW(RuneHelpPopView);
