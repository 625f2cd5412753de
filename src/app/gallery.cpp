#include "app/gallery.h"

#include <array>
#include <cmath>

#include "app/shared_widgets.h"
#include "base/log.h"
#include "base/text.h"
#include "engine/animator.h"
#include "engine/app.h"
#include "engine/audio_source.h"
#include "engine/camera.h"
#include "engine/physics.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "engine/ui/layout.h"
#include "engine/ui/widgets.h"

namespace {
// ---------------------------------------------------------------------------------------------------------------------
// Pages of the interface. They declare their widgets and leave their arrangement to the builder.

class WidgetPage final : public Component, public Widgets {
 public:
  Text title{*this, "title", "Widgets"};
  Text status{*this, "status", "Try something"};
  Slider volume{*this, "volume", &WidgetPage::OnVolume};
  Slider energy{*this, "energy"};
  Toggle music{*this, "music", "Music", &WidgetPage::OnMusic};
  TextField playerName{*this, "playerName", "Your name"};
  DropDown server{*this, "server"};
  Picture star{*this, "star", "Ui|crown"};
  Button greet{*this, "greet", "Greet", &WidgetPage::Greet};
  Button fill{*this, "fill", "Fill", &WidgetPage::Fill};
  Button locked{*this, "locked", "Locked", &WidgetPage::Greet};

  void OnCreate() override {
    BindWidgets(GetObject());
    server->SetOptions({"Nearest server", "Harbour", "Highlands"});
    locked->interactable = false;
    energy->interactable = false;
    volume->SetValueQuietly(0.6f);
  }
  void OnVolume(float value) { status.Set(Format("Volume {0}", int(std::lround(value * 100)))); }
  void OnMusic(bool on) { status.Set(on ? "Music is on" : "Music is off"); }
  void Greet() { status.Set("Hello, " + (playerName->Value().empty() ? "stranger" : playerName->Value())); }
  void Fill() {
    energy->SetValueQuietly(0);
    const auto show = [this](float value) { energy->SetValueQuietly(value); };
    GetApp().tweens.Play(Tween(
                             *this, [] { return 0.0f; }, show, 1, 0.8f)
                             .OnDone([this] { status.Set("Full"); }));
  }
};

class TextPage final : public Component, public Widgets {
 public:
  Text title{*this, "title", "Texts"};
  Text simplified{*this, "simplified", "选择你的英雄，开始战斗！"};
  Text traditional{*this, "traditional", "選擇你的英雄，開始戰鬥！"};
  Text english{*this, "english", "Choose your hero and start the battle!"};
  Text korean{*this, "korean", "영웅을 선택하고 전투를 시작하세요!"};
  Text rich{*this, "rich",
            "<color=#ffc23d>Gold</color>, <size=44>large</size> and <b>bold</b>, and <link=more>a link</link>"};
  Text outlined{*this, "outlined", "Critical hit 1,280"};
  Text found{*this, "found", "No link was touched yet"};

  void OnCreate() override {
    BindWidgets(GetObject());
    outlined->style.outline = 4;
    outlined->style.size = 40;
    outlined->color = Color::Hex(0xffe27a);
    rich->touchable = true;
    rich.GetObject().Add<ClickListener>().onClick = [this](const PointerEvent& event) {
      if (const TextLink* link = rich->LinkAt(event.position)) found.Set("The link " + link->id + " was touched");
    };
  }
};

class HeroRow final : public Component, public Widgets {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text level{*this, "level"};

  void OnCreate() override {
    BindWidgets(GetObject());
    level->color = Kit::kQuiet;
  }
};

class ListPage final : public Component, public Widgets {
 public:
  Text title{*this, "title", "Ten thousand rows"};
  RowList<HeroRow> heroes{*this, "heroes"};
  Button first{*this, "first", "First", &ListPage::ToFirst};
  Button middle{*this, "middle", "Glide to 5,000", &ListPage::ToMiddle};
  Button last{*this, "last", "Last", &ListPage::ToLast};

  void OnCreate() override { BindWidgets(GetObject()); }
  void OnStart() override {
    heroes.Show(10'000, [](HeroRow& row, int i) {
      constexpr std::array kIcons = {"Badger", "Fox", "Lamb", "Otter", "Raven", "Swift"};
      row.icon.Set(row.GetApp().assets.LoadSprite(std::string("ServantIcon|") + kIcons[i % kIcons.size()]));
      row.name.Set(Format("{0} {1}", kIcons[i % kIcons.size()], i + 1));
      row.level.Set(Format("Level {0}", 1 + i * 7 % 60));
    });
  }
  void ToFirst() { heroes->JumpTo(0); }
  void ToMiddle() { heroes->JumpTo(4999, {.seconds = 0.5f}); }
  void ToLast() { heroes->JumpTo(9999); }
};

// Much at once: nobody placed any of this.
class ItemPage final : public Component, public Widgets {
 public:
  Text title{*this, "title", "Hunter's bow"};
  Button close{*this, "close", &ItemPage::Close};
  Picture icon{*this, "icon", "ItemIcon|helmet4"};
  Picture quality{*this, "quality", "Ui|star"};
  Text level{*this, "level", "Level 42"};
  Text attack{*this, "attack", "Attack 1,280-1,560"};
  Text speed{*this, "speed", "Speed 2.5"};
  Text range{*this, "range", "Range 12"};
  Text suit{*this, "suit", "Suit of the forest (2/4)"};
  Text brief{*this, "brief", "Made from a branch that a stag lost in a storm. Whoever bends it hears the leaves."};
  Toggle lock{*this, "lock", "Locked"};
  Slider count{*this, "count"};
  RowList<HeroRow> affixes{*this, "affixes"};
  Button wear{*this, "wear", "Wear", &ItemPage::Close};
  Button raise{*this, "raise", "Level up", &ItemPage::Close};
  Button sell{*this, "sell", "Sell", &ItemPage::Close};

  void OnCreate() override { BindWidgets(GetObject()); }
  void OnStart() override {
    affixes.Show(5, [](HeroRow& row, int i) {
      row.icon.Set(row.GetApp().assets.LoadSprite("Ui|book"));
      row.name.Set(Format("Affix {0}", i + 1));
      row.level.Set(Format("+{0}%", 5 * i + 5));
    });
  }
  void Close() { GetObject().SetActive(false); }
};

class SoundPage final : public Component, public Widgets {
 public:
  Text title{*this, "title", "Sounds and preferences"};
  Text visits{*this, "visits"};
  Text note{*this, "note", "The next start still knows the number"};
  Button count{*this, "count", "Count", &SoundPage::Count};
  Button play{*this, "play", "Heartbeat", &SoundPage::Play};

  void OnCreate() override {
    BindWidgets(GetObject());
    Show();
  }
  void Count() {
    Preferences& preferences = GetApp().preferences;
    preferences.SetInt("GalleryCount", preferences.GetInt("GalleryCount") + 1);
    Show();
  }
  void Show() { visits.Set(Format("Counted to {0}", GetApp().preferences.GetInt("GalleryCount"))); }
  void Play() {
    GetObject().GetOrAdd<AudioSource>().PlayOneShot(GetApp().assets.Load<SoundAsset>("Common/Music/Heartbeat"));
  }
};

// ---------------------------------------------------------------------------------------------------------------------
// The world: a hero that walks, coins that notice him, slimes that he sees.

Object& AddSprite(Object& parent, std::string_view name, std::string_view sprite, Vec2f place,
                  SortingLayer layer = SortingLayer::Actor) {
  Object& object = parent.NewChild(name);
  object.SetLocalPosition(place);
  SpriteRenderer& renderer = object.Add<SpriteRenderer>();
  renderer.sprite = object.GetApp().assets.LoadSprite(sprite);
  renderer.layer = layer;
  return object;
}

class Coin final : public Component {
 public:
  void OnTriggerBegin(Object& other) override {
    if (other.layer != Layer::Role || taken_) return;
    taken_ = true;
    Log::Info("a coin was taken");
    GetApp().tweens.Play(
        JumpTo(GetObject(), GetObject().LocalPosition() + Vec3f(0, 0.6f), 0.8f, 1, 0.4f).OnDone([this] {
          GetObject().Destroy();
        }));
  }

 private:
  bool taken_ = false;
};

// W A S D and the arrow keys move it; without them it walks around by itself.
class Hero final : public Component {
 public:
  void OnFrame() override {
    const Input& input = GetApp().input;
    const auto held = [&](int one, int other) { return float(input.IsDown(one) || input.IsDown(other)); };
    Vec2f way{held('D', kKeyRight) - held('A', kKeyLeft), held('W', kKeyUp) - held('S', kKeyDown)};
    if (way != Vec2f{}) played_ = true;
    const float time = float(GetApp().clock.time);
    if (!played_) way = Vec2f{std::cos(time * 0.8f), std::sin(time * 0.8f)};
    const Vec2f place = GetObject().Position().Flat() + way.Normalized() * (2.4f * GetApp().clock.delta);
    GetObject().SetPosition({std::clamp(place.x, -7.0f, 9.0f), std::clamp(place.y, -4.0f, 4.0f)});
    const Weak<SpriteRenderer> renderer = Get<SpriteRenderer>();
    if (way.x != 0) renderer->flipX = way.x < 0;
    const int step = way == Vec2f{} ? 0 : 1 + int(time * 8) % 4;
    renderer->sprite = GetApp().assets.LoadSprite(step == 0 ? "Hero|Lorne_stand" : Format("Hero|Lorne_run{0}", step));
    Look(renderer->flipX ? Vec2f{-1, 0} : Vec2f{1, 0});
  }

  // What he sees first glows, and a slime hops.
  void Look(Vec2f direction) {
    const auto glow = [](Object& monster, float on) {
      monster.GetInChildren<SpriteRenderer>()[0]->OwnMaterial().Set("_OpenOutline", on);
    };
    if (seen_) glow(*seen_, 0);
    const Vec2f eyes = GetObject().Position().Flat() + Vec2f{0, 0.4f};
    const auto hits = GetApp().physics.RayCast(eyes, direction, 8, LayerBit(Layer::Monster), 1);
    seen_ = hits.empty() ? nullptr : &hits[0].collider->GetObject();
    if (!seen_) return;
    glow(*seen_, 1);
    if (const Weak<Animator> animator = seen_->Get<Animator>()) animator->SetTrigger("seen");
  }

 private:
  Weak<Object> seen_;
  bool played_ = false;
};

void BuildWorld(Object& world) {
  constexpr std::array kGround = {"World|grass1", "World|grass2", "World|grass3", "World|grass4"};
  for (int x = -11; x <= 11; ++x) {
    for (int y = -6; y <= 6; ++y) {
      const int kind = (x * 7 + y * 13 + 1000) % 11;
      AddSprite(world, "Ground", kGround[kind < 4 ? kind : 0], {float(x), float(y)}, SortingLayer::Default);
    }
  }
  for (const Vec2f place : {Vec2f{-6, 2.4f}, {-2.5f, 3.2f}, {7.8f, 2.9f}, {-7.2f, -2.6f}, {8.4f, -3.2f}}) {
    AddSprite(world, "Tree", place.x < 0 ? "World|tree" : "World|pine", place);
  }
  AddSprite(world, "Chest", "World|chestGold", {5.6f, 3.2f});
  AddSprite(world, "Crate", "World|crate", {-4.6f, -3});
  AddSprite(world, "Rock", "World|rock", {2.8f, -3.6f});

  for (int i = 0; i < 6; ++i) {
    const float angle = float(i) * 1.047f;
    Object& coin = AddSprite(world, "Coin", "World|dropCoin", {1 + 3.2f * std::cos(angle), 2.6f * std::sin(angle)});
    coin.Add<CircleCollider>().radius = 0.3f;
    coin.Add<Coin>();
    world.GetApp().tweens.Play(ScaleTo(coin, {1.15f, 1.15f, 1}, 0.6f).SetLoops(Tween::kEndless, true));
  }
  for (const Vec2f place : {Vec2f{5, 0.2f}, Vec2f{-3.6f, -1.2f}}) {
    Object& slime = world.GetApp().scenes.Instantiate("Common/Gallery/Slime", &world);
    slime.SetLocalPosition(place);
    for (SpriteRenderer* body : slime.GetInChildren<SpriteRenderer>()) {
      Material& look = body->OwnMaterial();
      look.SetShader(Shader::Body);
      look.Set("_StartColor", Kit::kAccent);
      look.Set("_EndColor", Kit::kAccent);
      look.Set("_StartSize", 4);
      look.Set("_EndSize", 8);
      look.Set("_IntervalTime", 0.5f);
    }
  }
  Object& hero = AddSprite(world, "Hero", "Hero|Lorne_stand", {1, -3});
  hero.layer = Layer::Role;
  hero.Add<CircleCollider>().radius = 0.4f;
  hero.Add<Hero>();
}

// ---------------------------------------------------------------------------------------------------------------------

class Gallery final : public Component {
 public:
  void OnCreate() override {
    Object& world = GetApp().scenes.New("World");
    BuildWorld(world);
    SceneCamera& camera = GetApp().scenes.New("Camera").Add<SceneCamera>();
    camera.GetObject().SetPosition({0.6f, 0});

    Object& menu = Kit::AddPanel(GetObject(), "Menu", Kit::Panel::Tip);
    menu.area = {{0, 0}, {0, 1}, {0, 0.5f}, {28, 0}, {330, -56}};
    Object& heading = Kit::AddText(menu, "Heading", "Gallery", 46, Kit::kAccent);
    heading.area = {{0, 1}, {1, 1}, {0.5f, 1}, {0, -24}, {0, 70}};
    heading.Get<TextWidget>()->style.bold = true;
    group_ = &menu.Add<ToggleGroup>();
    AddPage<Component>(menu, "World", "World");
    AddPage<WidgetPage>(menu, "Widgets", "Widgets");
    AddPage<TextPage>(menu, "Texts", "Texts");
    AddPage<ListPage>(menu, "List", "Long list");
    AddPage<ItemPage>(menu, "Item", "Item");
    AddPage<SoundPage>(menu, "Sound", "Sound");
    AddPage<SharedPage>(menu, "Shared", "Shared");
    menu.Find("World")->Get<ToggleWidget>()->SetOn(true);
  }

 private:
  template <class Page>
  void AddPage(Object& menu, std::string_view name, std::string_view text) {
    Object& tab = Kit::AddButton(menu, name, text);
    tab.area = {{0, 1}, {1, 1}, {0.5f, 1}, {0, -120 - 100 * float(count_++)}, {-48, 84}};
    Weak<Object> page;
    if constexpr (!std::is_same_v<Page, Component>) {
      page = &Kit::AddPanel(GetObject(), std::string(name) + "Page");
      page->area = {{0, 0}, {1, 1}, {0.5f, 0.5f}, {179, 0}, {-442, -56}};
      page->SetActive(false);
      page->Add<Page>();
    }
    tab.Get<ButtonWidget>()->Destroy();
    Object& mark = Kit::AddImage(tab, "Chosen", "cardChosen");
    mark.area = Area::Fill();
    mark.SetAsFirstSibling();
    ToggleWidget& toggle = tab.Add<ToggleWidget>();
    toggle.mark = &mark;
    toggle.group = group_;
    toggle.onChange = [page](bool on) {
      if (page) page->SetActive(on);
    };
    toggle.SetOnQuietly(false);
  }

  Weak<ToggleGroup> group_;
  int count_ = 0;
};
}  // namespace

void OpenGallery(App& app, const std::string& gameData) {
  SharedPage::gameData = gameData;
  Object& root = app.scenes.New("Gallery");
  root.Add<Canvas>();
  root.Add<Gallery>();
}
