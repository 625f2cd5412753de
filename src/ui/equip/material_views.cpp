#include <algorithm>
#include <functional>
#include <memory>

#include "base/messages/materialtransformmsg.h"
#include "config/arguments.h"
#include "config/tables/basictransform.h"
#include "config/tables/syntheticgroup.h"
#include "config/tables/transformgroup.h"
#include "config/text_reference.h"
#include "config/texts/synthetic.h"
#include "core/audio_mgr.h"
#include "core/common/screens/mattranselectview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/item.h"
#include "net/messages/item.pb.h"
#include "player/models/building_model.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/parts/count_chooser.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/page.h"
#include "ui/rewards/rewards.h"

// The material hall: recipes turn materials into better ones, or into others of the same rank.

enum class MatTranType { Synthesis, Transform };

namespace {
struct MaterialWork {
  MatTranType type;
  LangText heading, countTitle, choose, done;
};

struct RecipeGroup {
  int id = 0;
  std::string_view icon, name;
};

template <class Row>
std::vector<RecipeGroup> GroupsOf() {
  std::vector<RecipeGroup> groups;
  for (const Row& row : GetConfigDic<Row>()) {
    if (row.id >= 0) groups.push_back({row.groupId, row.icon, Utility::GetLangValueByLine(row.nameText)});
  }
  return groups;
}
std::vector<RecipeGroup> GroupsOf(MatTranType type) {
  return type == MatTranType::Synthesis ? GroupsOf<SyntheticgroupData>() : GroupsOf<TransformgroupData>();
}

std::vector<ItemCount> Times(std::string_view items, std::int64_t count) {
  std::vector<ItemCount> all;
  for (const ItemCount& each : ItemList(items)) all.push_back({each.item, each.count * count});
  return all;
}

// As often as the materials suffice, up to the cap.
std::int64_t MostOf(const BasictransformData& recipe) {
  std::int64_t most = Int(Arg(ItemArg::kTransformMax));
  for (const ItemCount& each : ItemList(recipe.inItem)) {
    const auto owned = static_cast<std::int64_t>(User().items.GetItemNum(each.item));
    if (each.count > 0) most = std::min(most, owned / each.count);
  }
  return most;
}
}  // namespace

// ----- The choice of a recipe -----

class MaterialRowItem final : public UiPart {
 public:
  ItemCell output{*this, "output"};
  Text name{*this, "name"};
  Picture from{*this, "from", "Ui|left"};
  ItemCells input{*this, "input", {110, 110}};
  Picture lock{*this, "lock", "Ui|lock"};
  Text lockInfo{*this, "lockInfo"};

  std::function<void()> onChoose;  // by the row or by what it makes

  void OnCreate() override {
    UiPart::OnCreate();
    output->onClickItem = [this](Item&) { onChoose(); };
    GetObject().Add<ClickListener>().onClick = [this](const PointerEvent&) { onChoose(); };
  }

  void Show(const BasictransformData& recipe, bool isLocked) {
    const ItemCount made = SingleItem(recipe.outItemShow);
    made_ = std::make_unique<Item>(made.item, static_cast<std::uint64_t>(made.count));
    output.Set(*made_);
    name.Set(Utility::GetLangValueByLine(ConfigUtility::GetItemData(made.item)->nameTextPath));
    input.ShowPrice(recipe.inItem);
    lock.Show(isLocked);
    lockInfo.Set(isLocked ? Format(Lang::Synthetic::RecipeLock.Get(), recipe.needLevel) : "");
  }

 private:
  std::unique_ptr<Item> made_;
};
REGISTER_COMPONENT(MaterialRowItem);

// The recipes of a kind, by groups.
class MatTranSelectView final : public View {
 public:
  Text title{*this, "title"};
  Tabs groups{*this, "groups", &MatTranSelectView::OnGroup};
  RowList<MaterialRowItem> recipes{*this, "recipes", 150};
  Button back{*this, "back", &MatTranSelectView::HideView};

  // The group that was open last stays, until the other kind is asked for.
  void BeginShow(const Args& args) override {
    const auto type = Screens::MatTranSelectView(args).type;
    if (type != type_) group_ = 0;
    type_ = type;
    const bool isConversion = type == MatTranType::Transform;
    title.Set((isConversion ? Lang::Synthetic::ChooseConversion : Lang::Synthetic::ChooseSynthesis).Get());
    const std::vector<RecipeGroup> all = GroupsOf(type);
    std::vector<std::string> names;
    for (const RecipeGroup& group : all) names.emplace_back(group.name);
    groups->InitTabGroup(names, group_);
    for (int i = 0; i < static_cast<int>(all.size()); ++i) ShowIcon(*groups->GetTab(i), all[i]);
  }
  void Renew() override {
    const std::vector<RecipeGroup> all = GroupsOf(type_);
    std::vector<const BasictransformData*> rows;
    for (const BasictransformData& row : GetConfigDic<BasictransformData>()) {
      const bool isOfGroup = !all.empty() && row.groupId == all[group_].id;
      if (row.id >= 0 && isOfGroup) rows.push_back(&row);
    }
    const int hall = OwnBuildings().GetBuildingLv(BuildingType::MaterialTransformHall);
    recipes.Renew(static_cast<int>(rows.size()), [this, rows, hall](MaterialRowItem& row, int i) {
      const BasictransformData& recipe = *rows[i];
      const bool isLocked = hall < recipe.needLevel;
      row.Show(recipe, isLocked);
      row.onChoose = [this, isLocked, id = recipe.id] {
        if (isLocked) return;
        HideView();
        Tell(MaterialTransformMsg::SelectMaterial{.recipe = id});
      };
    });
  }

 private:
  void OnGroup(int group) {
    group_ = group;
    recipes->ShowStart();
    RenewSoon();
  }
  // At its left edge, beside the name.
  void ShowIcon(Tab& tab, const RecipeGroup& group) {
    constexpr float kIcon = 56, kMargin = 14;
    Weak<Object> icon = tab.Find("Icon");
    if (!icon) icon = &Kit::AddDrawing(tab.GetObject(), "Icon", {}, Area::At({0, 0.5f}, {kMargin, 2}, {kIcon, kIcon}));
    icon->Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(group.icon);
    tab.Find("Text")->area = {{0, 0}, {1, 1}, {0.5f, 0.5f}, {(kIcon + kMargin) / 2, 0}, {-kIcon - 3 * kMargin, -20}};
  }

  MatTranType type_ = MatTranType::Synthesis;
  int group_ = 0;
};
REGISTER_VIEW(MatTranSelectView);

// ----- The work -----

class MaterialWorkView : public View {
 public:
  PanelOf<PageStage> stage{*this, "stage"};
  Button back{*this, "back", &MaterialWorkView::HideView};
  Text heading;
  ItemCells output{*this, "output", {200, 200}};
  Picture side{*this, "side", "Ui|glass"};
  Text name{*this, "name"};
  Button select;
  ItemCells input{*this, "side/input", {140, 140}};
  Text countTitle;
  CountChooser count{*this, "side/count", &MaterialWorkView::OnCount};
  Button work;
  On chosen{*this, &MaterialWorkView::OnRecipe};

  explicit MaterialWorkView(const MaterialWork& kind)
      : heading(*this, "heading", kind.heading),
        select(*this, "side/select", kind.choose, &MaterialWorkView::Select),
        countTitle(*this, "side/countTitle", kind.countTitle),
        work(*this, "side/work", kind.heading, &MaterialWorkView::Work),
        kind_(kind) {
    backdrop = Backdrop::Room;
    moneyTopInfo_ = {{MoneyType::Coin}, {false}};
  }
  void BeginShow(const Args&) override {
    recipe_ = nullptr;
    Select();
  }
  void Renew() override;

 protected:
  std::string_view LayoutName() const override { return "MaterialWorkView"; }

 private:
  void Select() { OpenScreen(Screens::MatTranSelectView{.type = kind_.type}); }
  // Of the two screens only the open one takes the choice.
  void OnRecipe(const MaterialTransformMsg::SelectMaterial& message) {
    if (!GetObject().ActiveSelf()) return;
    recipe_ = GetConfigDic<BasictransformData>().Find(message.recipe);
    number_ = 1;
    RenewSoon();
  }
  void OnCount(std::int64_t number);
  void Work();
  void OnDone(const ItemTransformResponse& reply);

  const MaterialWork& kind_;
  Ref<const BasictransformData> recipe_;
  std::int64_t number_ = 1;
};

void MaterialWorkView::Renew() {
  for (Widget* part : std::initializer_list<Widget*>{&output, &input, &countTitle, &count, &work})
    part->Show(static_cast<bool>(recipe_));
  name.Show(static_cast<bool>(recipe_));
  Kit::SetLook(*select, recipe_ ? Kit::Look::Normal : Kit::Look::Accent);
  if (!recipe_) return;
  name.Set(
      Utility::GetLangValueByLine(ConfigUtility::GetItemData(SingleItem(recipe_->outItemShow).item)->nameTextPath));
  count->Choose(number_, MostOf(*recipe_));
}

void MaterialWorkView::OnCount(std::int64_t number) {
  if (!recipe_) return;
  number_ = number;
  output.ShowItems(Times(recipe_->outItemShow, number));
  input.ShowPrice(Times(recipe_->inItem, number));
}

void MaterialWorkView::Work() {
  if (!recipe_ || MostOf(*recipe_) < 1)
    return ScreenManager::Instance().ShowTip(Lang::Synthetic::MaterialsShortTip.Get());
  ItemTransformRequest request;
  request.set_tplid(recipe_->id);
  request.set_count(static_cast<std::uint32_t>(count->Value()));
  Send<ItemTransform>(std::move(request), &MaterialWorkView::OnDone);
}

void MaterialWorkView::OnDone(const ItemTransformResponse& reply) {
  number_ = 1;
  stage->Celebrate("");
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
  ShowRewardListAfter(1.2f, GetObject(), GetAllTypeItems(reply.reward()), kind_.done.Get());
}

namespace {
constexpr MaterialWork kSynthesis{MatTranType::Synthesis, Lang::Synthetic::Synthesis, Lang::Synthetic::SynthesisAmount,
                                  Lang::Synthetic::ChooseSynthesis, Lang::Synthetic::SynthesisDone};
constexpr MaterialWork kConversion{MatTranType::Transform, Lang::Synthetic::Conversion,
                                   Lang::Synthetic::ConversionAmount, Lang::Synthetic::ChooseConversion,
                                   Lang::Synthetic::TransformDone};
}  // namespace

struct MatSyntherView final : MaterialWorkView {
  MatSyntherView() : MaterialWorkView(kSynthesis) {}
};
struct MatTransformView final : MaterialWorkView {
  MatTransformView() : MaterialWorkView(kConversion) {}
};
REGISTER_VIEW(MatSyntherView);
REGISTER_VIEW(MatTransformView);
