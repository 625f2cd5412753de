#include <algorithm>
#include <optional>
#include <utility>

#include "base/messages/smithyviewmsg.h"
#include "config/rules/smithy.h"
#include "config/tables/forgeroom.h"
#include "config/tables/forgeroomlevel.h"
#include "config/tables/forgeroomuigroup.h"
#include "config/text_reference.h"
#include "config/texts/heroinfo.h"
#include "config/texts/smithy.h"
#include "core/audio_mgr.h"
#include "core/common/screens/forgeraritypopview.h"
#include "core/common/screens/forgescrollpopview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/item.h"
#include "net/messages/item.pb.h"
#include "player/models/building_model.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/parts/help_view.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/page.h"
#include "ui/rewards/rewards.h"

namespace {
enum RoomType { kFixed = 1, kBlueprint = 2 };
constexpr float kBlow = 0.3f;  // seconds for each of the hammer

int SmithyLevel() { return OwnBuildings().GetBuildingLv(BuildingType::ForgeHall); }

}  // namespace

// ----- What goes into the fire beside the materials -----

// Something to choose: an item, and how many of it are there.
class ForgeChoiceRow final : public UiPart {
 public:
  Picture chosen{*this, "chosen", "Ui|cardChosen"};
  ItemCells item{*this, "item", {110, 110}};
  Text name{*this, "name"};
  Text count{*this, "count"};
  Button select{*this, "select", Lang::Smithy::SelectEntry, [](ForgeChoiceRow& row) { row.onSelect(); }};

  std::function<void()> onSelect;

  // A count of 0 asks for none.
  void Show(const ItemCount& choice, bool isChosen, std::function<void()> onChosen) {
    const std::uint64_t owned = User().items.GetItemNum(choice.item);
    const bool isEnough = owned >= static_cast<std::uint64_t>(choice.count);
    chosen.Show(isChosen);
    select.Show(!isChosen);
    item.ShowItems({Item(choice.item, 0)});
    name.Set(Utility::GetLangValueByLine(ConfigUtility::GetItemData(choice.item)->nameTextPath));
    count.Set(choice.count ? Format((isEnough ? Lang::HeroInfo::MergeHeldEnough : Lang::HeroInfo::MergeHeldShort).Get(),
                                    owned, choice.count)
                           : "");
    onSelect = std::move(onChosen);
  }
};
REGISTER_COMPONENT(ForgeChoiceRow);

// The items that make the result better. Arguments: the cell of the table that lists them, and which is in use: 1 is
// the first.
class ForgeRarityPopView final : public View {
 public:
  Text title{*this, "title", Lang::Smithy::ForgeSupport};
  RowList<ForgeChoiceRow> choices{*this, "choices", 136};
  Button remove{*this, "remove", Lang::Smithy::RemoveSupport, &ForgeRarityPopView::Remove};
  Button back{*this, "back", &ForgeRarityPopView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::ForgeRarityPopView opened = args;
    items_.clear();
    for (const ItemCount& item : ItemList(opened.items)) items_.push_back(item);
    used_ = opened.used;
  }
  void Renew() override {
    remove.Show(used_ > 0);
    choices.Renew(static_cast<int>(items_.size()), [this](ForgeChoiceRow& row, int i) {
      row.Show(items_[i], i + 1 == used_, [this, i] {
        Tell(SmithyViewMsg::ClickRarityItem{.support = i + 1});
        HideView();
      });
    });
  }

 private:
  void Remove() {
    Tell(SmithyViewMsg::ClickRemoveRarityItem());
    HideView();
  }

  std::vector<ItemCount> items_;
  int used_ = 0;
};
REGISTER_VIEW(ForgeRarityPopView);

// The blueprints in the bag.
class ForgeScrollPopView final : public View {
 public:
  Text title{*this, "title", Lang::Smithy::BlueprintTitle};
  RowList<ForgeChoiceRow> choices{*this, "choices", 136};
  Button back{*this, "back", &ForgeScrollPopView::HideView};

  void Renew() override {
    std::vector<int> blueprints;
    for (const auto& item : User().items.items()) {
      if (IsBlueprint(*item->tplConfig)) blueprints.push_back(item->tplId());
    }
    choices.emptyText = Lang::Smithy::ForgeNoBlueprintTip;
    choices.Renew(static_cast<int>(blueprints.size()), [this, blueprints](ForgeChoiceRow& row, int i) {
      const int blueprint = blueprints[i];
      row.Show({blueprint, 0}, false, [this, blueprint] {
        Tell(SmithyViewMsg::ClickScrollItem{.blueprint = blueprint});
        HideView();
      });
    });
  }
};
REGISTER_VIEW(ForgeScrollPopView);

// ----- The forge -----

class EquipForgeItem final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture card{*this, "card"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};

  void Show(const ForgeroomData& room, bool isChosen) {
    card.Set(GetApp().assets.LoadSprite(isChosen ? "Ui|cardChosen" : "Ui|card"));
    icon.Set(GetApp().assets.LoadSprite(room.icon));
    name.Set(Utility::GetLangValueByLine(room.nameText));
  }
};
REGISTER_COMPONENT(EquipForgeItem);

// Makes equipment from materials: of a kind, which a support item makes better, or what a blueprint says.
class SmithyForgeView final : public View {
 public:
  Button back{*this, "back", &SmithyForgeView::HideView};
  Text heading{*this, "heading", Lang::Smithy::ForgeButton};
  HelpButton help{*this, "help", Lang::Smithy::ForgeHelp, Lang::Smithy::ForgeHelpTitle};
  SideTabs groups{*this, "groups", &SmithyForgeView::OnGroup};
  RowList<EquipForgeItem> rooms{*this, "rooms", 130};
  PanelOf<PageStage> stage{*this, "stage"};
  ItemCells made{*this, "made", {190, 190}};
  Picture side{*this, "side", "Ui|glass"};
  Text name{*this, "side/name"};
  Text level{*this, "side/level"};
  Text priceTitle{*this, "side/priceTitle", Lang::Smithy::ForgeMaterials};
  ItemCells price{*this, "side/price", {132, 132}};
  Text extraTitle{*this, "side/extraTitle"};
  ItemCells extra{*this, "side/extra", {132, 132}};
  Button choose{*this, "side/choose", Lang::Smithy::SelectEntry, &SmithyForgeView::ChooseExtra};
  Button forge{*this, "side/forge", Lang::Smithy::ForgeButton, &SmithyForgeView::Forge};
  On rarityChosen{*this, &SmithyForgeView::OnSupport};
  On rarityRemoved{*this, SmithyViewMsg::ClickRemoveRarityItem::kId, &SmithyForgeView::OnNoSupport};
  On blueprintChosen{*this, &SmithyForgeView::OnBlueprint};

  SmithyForgeView() {
    backdrop = Backdrop::Room;
    moneyTopInfo_ = {{MoneyType::Coin}, {false}};
  }
  void BeginShow(const Args& args) override;
  void Renew() override;

 private:
  static std::vector<const ForgeroomData*> OpenRooms(int tab);
  void OnGroup(int tab);
  void Choose(const ForgeroomData& room);

  const ForgeequipData* Row() const;  // of what would be made now
  int Support() const;                // the item that makes it better: 1 is the first in the list, 0 none

  void ShowRooms();
  void ShowForge();
  void ShowExtra(const ForgeequipData& row);

  void ChooseExtra();
  void OnSupport(const SmithyViewMsg::ClickRarityItem& message) { ChooseSupport(message.support); }
  void OnNoSupport() { ChooseSupport(0); }
  void ChooseSupport(int support) {
    support_ = support;
    RenewSoon();
  }
  void OnBlueprint(const SmithyViewMsg::ClickScrollItem& message) {
    blueprint_ = message.blueprint;
    RenewSoon();
  }

  void Forge();
  template <class Command>
  void OnForged(const typename Command::Response& reply);
  Routine Hammer();

  Ref<const ForgeroomData> room_;  // whose piece is in the fire; it stays there while the player looks at other groups
  std::optional<int> support_;     // that the player chose; else the best that he has
  int blueprint_ = 0;
};
REGISTER_VIEW(SmithyForgeView);

void SmithyForgeView::BeginShow(const Args&) {
  room_ = nullptr;
  const auto& all = GetConfigDic<ForgeroomuigroupData>();
  std::vector<std::string> names;
  int first = -1;
  for (const ForgeroomuigroupData& group : all) {
    const int tab = static_cast<int>(names.size());
    if (first < 0 && !OpenRooms(tab).empty()) first = tab;
    names.emplace_back(Utility::GetLangValueByLine(group.name));
  }
  groups->InitTabGroup(names, std::max(first, 0));
  for (int i = 0; i < static_cast<int>(names.size()); ++i) {
    groups->GetTab(i)->SetIcon(GetApp().assets.LoadSprite(all[i].icon));
  }
}

std::vector<const ForgeroomData*> SmithyForgeView::OpenRooms(int tab) {
  const auto& groups = GetConfigDic<ForgeroomuigroupData>();
  std::vector<const ForgeroomData*> open;
  for (const ForgeroomData& room : GetConfigDic<ForgeroomData>()) {
    if (groups.empty() || room.uiGroup != groups[tab].id) continue;
    if (room.isOpen == 1 && room.needRoomLv <= SmithyLevel()) open.push_back(&room);
  }
  return open;
}

// The first time it chooses a room, too.
void SmithyForgeView::OnGroup(int tab) {
  rooms->ShowStart();
  const auto open = OpenRooms(tab);
  if (!room_ && !open.empty()) return Choose(*open.front());
  RenewSoon();
}

void SmithyForgeView::Choose(const ForgeroomData& room) {
  room_ = &room;
  support_.reset();
  blueprint_ = 0;
  RenewSoon();
  if (room.type == kBlueprint) OpenScreen(Screens::ForgeScrollPopView());
}

const ForgeequipData* SmithyForgeView::Row() const {
  if (!room_) return nullptr;
  if (room_->type == kFixed) return ForgeRow(room_->forgeGroup, SmithyLevel());
  const auto blueprint = GetConfigDic<ItemData>().Find(blueprint_);
  return blueprint ? ForgeRow(BlueprintGroup(*blueprint), SmithyLevel()) : nullptr;
}

int SmithyForgeView::Support() const {
  const ForgeequipData* row = Row();
  if (!row || room_->type != kFixed) return 0;
  const auto isThere = [row](int support) { return support > 0 && User().items.Has(SupportItem(*row, support)); };
  if (support_) return isThere(*support_) ? *support_ : 0;
  int best = ItemList(row->rarityItem).size();
  while (best > 0 && !isThere(best)) --best;
  return best;
}

void SmithyForgeView::Renew() {
  ShowRooms();
  ShowForge();
}

void SmithyForgeView::ShowRooms() {
  const auto open = OpenRooms(groups->Selected());
  rooms.Renew(static_cast<int>(open.size()), [this, open](EquipForgeItem& item, int i) {
    const ForgeroomData& room = *open[i];
    item.Show(room, room_ && room_->id == room.id);
    item.GetObject().GetOrAdd<ClickListener>().onClick = [this, &room](const PointerEvent&) { Choose(room); };
  });
  // The group whose piece is in the fire.
  const auto& all = GetConfigDic<ForgeroomuigroupData>();
  for (int i = 0; const Tab* tab = groups->GetTab(i); ++i) {
    Weak<Object> flame = tab->Find("Flame");
    if (!flame) flame = &Kit::AddDrawing(tab->GetObject(), "Flame", "flame", Area::At({1, 0.5f}, {0, 0}, {48, 48}));
    flame->SetActive(room_ && room_->uiGroup == all[i].id);
  }
}

void SmithyForgeView::ShowForge() {
  const ForgeequipData* row = Row();
  const int piece = row ? ForgedPiece(*row, Support()) : 0;
  side.Show(static_cast<bool>(room_));
  made.Show(piece != 0);
  if (!room_) return;
  name.Set(Utility::GetLangValueByLine(room_->nameText));
  if (const auto levels = GetConfigDic<ForgeroomlevelData>().Find(SmithyLevel())) {
    const auto [lowest, highest] = CellFields<int, 2>(levels->equipLevel);
    level.Set(Format(Lang::Smithy::ForgeGearLevel.Get(), Format("{0}-{1}", lowest, highest)));
  }
  for (Widget* part : std::initializer_list<Widget*>{&priceTitle, &price, &forge}) part->Show(row);
  extraTitle.Set((room_->type == kFixed ? Lang::Smithy::ForgeSupport : Lang::Smithy::ForgeBlueprint).Get());
  extra.Show(false);
  choose.Show(room_->type == kBlueprint || (row && !row->rarityItem.empty()));
  Kit::SetLook(*choose, row ? Kit::Look::Normal : Kit::Look::Accent);
  extraTitle.Show(choose.Shown());
  if (!row) return;
  if (piece) made.ShowItems({Item(piece, 1)});
  price.ShowPrice(row->forgeItemCost);
  ShowExtra(*row);
}

void SmithyForgeView::ShowExtra(const ForgeequipData& row) {
  const ItemCount item = room_->type == kFixed ? SupportItem(row, Support()) : ItemCount{blueprint_, 1};
  extra.Show(item.item != 0);
  if (item.item) extra.ShowPrice({Item(item.item, static_cast<std::uint64_t>(item.count))});
  forge.SetText(
      (item.item && room_->type == kFixed ? Lang::Smithy::ForgeSupportedButton : Lang::Smithy::ForgeButton).Get());
}

void SmithyForgeView::ChooseExtra() {
  if (room_->type == kBlueprint) return OpenScreen(Screens::ForgeScrollPopView());
  if (const ForgeequipData* row = Row()) {
    OpenScreen(Screens::ForgeRarityPopView{.items = std::string_view(row->rarityItem), .used = Support()});
  }
}

// ----- Forging -----

void SmithyForgeView::Forge() {
  const ForgeequipData* row = Row();
  if (!row) return;
  const auto refuse = [](LangText why) { ScreenManager::Instance().ShowTip(why.Get()); };
  if (!CanPay(row->forgeItemCost)) return refuse(Lang::Smithy::ForgeMaterialsShortTip);
  ItemManager& bag = User().items;
  if (room_->type == kBlueprint) {
    if (!bag.Has({blueprint_, 1})) return refuse(Lang::Smithy::ForgeNoBlueprintTip);
    EquipForgeByBluePrintRequest request;
    request.set_tplid(blueprint_);
    return Send<EquipForgeByBluePrint>(std::move(request), &SmithyForgeView::OnForged<EquipForgeByBluePrint>);
  }
  EquipForgeRequest request;
  request.set_tplid(room_->id);
  request.set_raritylevel(static_cast<std::uint32_t>(Support()));
  Send<EquipForge>(std::move(request), &SmithyForgeView::OnForged<EquipForge>);
}

template <class Command>
void SmithyForgeView::OnForged(const typename Command::Response& reply) {
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Forge");
  StartRoutine(Hammer());
  ShowRewardListAfter(2 * kBlow + 1.2f, GetObject(), GetAllTypeItems(reply.reward()));
}

// Three blows, as they are heard, then it is done.
Routine SmithyForgeView::Hammer() {
  for (int blow = 1; blow < 3; ++blow) {
    stage->Hop();
    co_await Seconds(kBlow);
  }
  stage->Celebrate("");
}
