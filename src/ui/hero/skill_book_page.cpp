#include <algorithm>
#include <functional>
#include <tuple>

#include "base/messages/skillbookviewmsg.h"
#include "config/tables/herospellex.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "config/texts/heroinfo.h"
#include "config/texts/smithy.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/battle_player.h"
#include "player/rules/fight_value.h"
#include "player/rules/skill_books.h"
#include "player/user_info_manager.h"
#include "ui/framework/back_button.h"
#include "ui/framework/lists.h"
#include "ui/framework/ui_config.h"
#include "ui/hero/hero_tab.h"
#include "ui/hero/skill_books.h"
#include "ui/parts/hero_model.h"
#include "ui/parts/props_item.h"
#include "ui/parts/value_text.h"

// One of the two books that the hero wears.
class BookSlot final : public UiPart {
 public:
  Picture glow{*this, "glow", "Ui|glow"};  // it waits for a book
  Picture frame{*this, "frame"};
  Picture icon{*this, "icon"};
  Picture property{*this, "property"};  // its element
  Picture mark{*this, "mark", "Ui|dot"};
  Text level{*this, "level"};
  Text name{*this, "name"};
  Text effects{*this, "effects"};

  void Show(Item* book, bool waits);
  void Flash();

  std::function<void()> onClick;
  void OnCreate() override {
    UiPart::OnCreate();
    GetObject().Add<ClickListener>().onClick = [this](const PointerEvent&) { onClick(); };
  }
};

void BookSlot::Show(Item* book, bool waits) {
  Assets& assets = GetApp().assets;
  const Ref<const SpellData> spell = book ? GetBasicSpellData(*book) : nullptr;
  frame.Set(assets.LoadSprite(book ? UiConfig::SpriteOf(UiConfig::kSkillBookQualityBg, book->tplConfig->quality)
                                   : "Page|slot"));
  icon.Set(assets.LoadSprite(spell ? spell->iconPath : "Ui|book"));
  icon->color = book ? Color() : Color::Hex(0xffffff, 0.25f);
  glow.Show(waits);
  mark.Show(book && !waits && (CanBookLevelUp(*book) || CanBookGradeUp(*book)));
  property.Show(book && book->tplConfig->weaponElement != 0);
  if (!book) {
    level.Set("");
    name.Set(Lang::HeroInfo::Nothing.Get());
    return effects.Set("");
  }
  property.Set(assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kWeaponProperty, book->tplConfig->weaponElement)));
  level.Set(Format(Lang::HeroInfo::BookLevel.Get(), book->skillBookData->level));
  name.Set(Utility::GetLangValueByLine(book->tplConfig->nameTextPath));
  name->color = UiConfig::QualityColor(book->tplConfig->quality);
  std::string lines;
  for (const int id : book->skillBookData->exEffectIds) {
    const auto effect = ConfigUtility::GetHerospellexData(id);
    const auto skill = effect ? ConfigUtility::GetSpellData(effect->spellId) : nullptr;
    if (skill) lines += (lines.empty() ? "" : "\n") + std::string(Utility::GetLangValueByLine(skill->nameTextPath));
  }
  effects.Set(lines);
}

void BookSlot::Flash() {
  GetApp().tweens.Play(Tween()
                           .Append(ScaleTo(GetObject(), {1.18f, 1.18f, 1}, 0.08f))
                           .Append(ScaleTo(GetObject(), {1, 1, 1}, 0.25f).SetEase(Ease::OutQuint)));
}
REGISTER_COMPONENT(BookSlot);

void BookRow::Show(Item& book) {
  item.Set(book);
  name.Set(Utility::GetLangValueByLine(book.tplConfig->nameTextPath));
  name->color = UiConfig::QualityColor(book.tplConfig->quality);
  const auto spell = GetBasicSpellData(book);
  info.Set(spell ? Utility::GetLangValueByLine(spell->infoTextPath) : std::string_view());
  const auto open = [&book] { ShowSkillBook({.item = &book, .showWear = true}); };
  item->onClickItem = [open](Item&) { open(); };
  GetObject().GetOrAdd<ClickListener>().onClick = [open](const PointerEvent&) { open(); };
}
REGISTER_COMPONENT(BookRow);

// The hero's two skill books, and those in the bag.
class SkillBookPage final : public FigurePage {
 public:
  PanelOf<BookSlot> first{*this, "Stage/first"};
  PanelOf<BookSlot> second{*this, "Stage/second"};
  Text powerName{*this, "Stage/powerName", Lang::HeroInfo::BookScore};
  ValueText power{*this, "Stage/power"};
  Tabs elements{*this, "Side/elements", &SkillBookPage::OnElement};
  RowList<BookRow> bag{*this, "Side/bag", BookRow::kHeight};
  Text more{*this, "Side/bag/more"};

  // While a book from the bag waits for its slot: the slots once more, above all else.
  Node wear{*this, "wear"};
  Button wearMask{*this, "wear/mask", " ", &SkillBookPage::EndWearing};
  Node wearStage{*this, "wear/stage"};
  Text wearTitle{*this, "wear/stage/title", Lang::HeroInfo::ChooseSkillSlot};
  PanelOf<BookSlot> wearFirst{*this, "wear/stage/first"};
  PanelOf<BookSlot> wearSecond{*this, "wear/stage/second"};

  On chosen{*this, &SkillBookPage::BeginWearing};

  void OnCreate() override;
  void InitPage() override;
  void Renew() override;

 private:
  static AvatarData& Hero() { return *User().playerInfo.selectAvatar(); }
  BookSlot& Slot(std::size_t slot) const { return slot == 0 ? *first : *second; }

  void OnElement() {
    bag->ShowStart();
    RenewSoon();
  }
  void BeginWearing(const SkillBookViewMsg::ShowWearSkillPanel& message);
  void EndWearing() { wear.Hide(); }
  void Wear(std::size_t slot);
  void OnWorn();

  Weak<HeroModel> model_;
  std::vector<Weak<Item>> listed_;
  Weak<Item> toWear_;
  std::size_t wearSlot_ = 0;
};
REGISTER_COMPONENT(SkillBookPage);
static const HeroTab skillBooks(HeroTabType::Skill, &ClassOf<SkillBookPage>);

std::vector<Weak<Item>> BooksInBag(int element, const std::vector<std::uint64_t>& worn, bool highestFirst) {
  constexpr int kAbility = 1, kWind = 3;
  std::vector<Weak<Item>> books;
  for (const auto& item : User().items.items()) {
    const bool isBook = item->itemType() == ItemType::SkillBook && item->tplConfig->subType == kAbility;
    const bool isWorn = std::ranges::find(worn, item->dataId) != worn.end();
    if (isBook && !isWorn && (element == 0 || item->tplConfig->weaponElement == element))
      books.emplace_back(item.get());
  }
  if (element != kWind) {
    std::ranges::stable_sort(books, std::greater(), [highestFirst](const Weak<Item>& item) {
      const int level = static_cast<int>(item->skillBookData->level);
      return std::pair(item->tplConfig->quality, highestFirst ? level : -level);
    });
  }
  return books;
}

Item* BookIn(const AvatarData& hero, std::size_t slot) {
  const std::uint64_t id = slot < hero.skillBookIds.size() ? hero.skillBookIds[slot] : 0;
  return id ? User().items.GetItemByDataId(id) : nullptr;
}

void SkillBookPage::OnCreate() {
  FigurePage::OnCreate();
  model_ = &stage->Figure().NewChild("Hero").Add<HeroModel>();
  for (const std::size_t slot : {0, 1}) {
    Slot(slot).onClick = [slot] {
      if (Item* book = BookIn(Hero(), slot)) ShowSkillBook({.item = book});
    };
  }
  wearFirst->onClick = [this] { Wear(0); };
  wearSecond->onClick = [this] { Wear(1); };
  wear.GetObject().Add<UiBackButtonNode>().backTargetObj = &wearMask.GetObject();
}

void SkillBookPage::InitPage() {
  EndWearing();
  power.SetValue(SkillBookValue(BattlePlayerOf(Hero())));
  elements->InitTabGroup({Lang::HeroInfo::AllSlots, Lang::BattlePve::FireElement, Lang::BattlePve::WaterElement,
                          Lang::BattlePve::WindElement},
                         0);
  for (int i = 0; i < 4; ++i) elements->GetTab(i)->GetObject().area.size = {118, 62};
}

// 0: all; those by element begin with the lowest levels, which are food for others.
void SkillBookPage::Renew() {
  const BattlePlayerData player = BattlePlayerOf(Hero());
  model_->Show(Hero());
  model_->ShowSeries(player.servantDatas);
  power.CountTo(SkillBookValue(player));
  for (const std::size_t slot : {0, 1}) Slot(slot).Show(BookIn(Hero(), slot), false);
  const int element = elements->Selected();
  listed_ = BooksInBag(element, Hero().skillBookIds, element == 0);
  constexpr std::size_t kFew = 3;  // they leave room below them
  more.Set(listed_.size() <= kFew ? Lang::Smithy::MoreBooks.Get() : "");
  bag.emptyText = Lang::HeroInfo::NoBooks;
  bag.Renew(static_cast<int>(listed_.size()), [this](BookRow& row, int i) { row.Show(*listed_[i]); });
}

void SkillBookPage::BeginWearing(const SkillBookViewMsg::ShowWearSkillPanel& message) {
  toWear_ = message.book;
  wear.Show();
  wearStage.GetObject().area = stage.GetObject().area;
  wearFirst->Show(BookIn(Hero(), 0), true);
  wearSecond->Show(BookIn(Hero(), 1), true);
}

void SkillBookPage::Wear(std::size_t slot) {
  if (!toWear_) return EndWearing();
  wearSlot_ = slot;
  WearSkillBookRequest request;
  request.set_id(toWear_->dataId);
  request.set_pos(static_cast<std::uint32_t>(slot) + 1);
  Send<WearSkillBook>(std::move(request), &SkillBookPage::OnWorn);
}

void SkillBookPage::OnWorn() {
  std::vector<std::uint64_t>& worn = Hero().skillBookIds;
  worn.resize(std::max<std::size_t>(worn.size(), 2));  // the server may know of no slots yet
  if (toWear_) worn[wearSlot_] = toWear_->dataId;
  EndWearing();
  Slot(wearSlot_).Flash();
  stage->Hop();
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
}
