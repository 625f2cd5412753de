#include "engine/painter.h"

#include <algorithm>
#include <tuple>

#include "engine/app.h"
#include "engine/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphics.h"

namespace {
void SortBackToFront(std::vector<Painter::Item>& items) {
  const auto place = [](const Painter::Item& item) { return std::tuple(item.layer, item.order, -item.height); };
  const auto behind = [&](const Painter::Item& a, const Painter::Item& b) { return place(a) < place(b); };
  if (!std::ranges::is_sorted(items, behind)) std::ranges::stable_sort(items, behind);
}
}  // namespace

Canvas* Painter::OutermostCanvas(const Object& object) {
  Canvas* outermost = nullptr;
  for (const Object* at = &object; at; at = at->Parent().get()) {
    if (const Weak<Canvas> canvas = at->Get<Canvas>()) outermost = canvas.get();
  }
  return outermost;
}

Placement Painter::CanvasView(const Canvas& canvas) {
  const Vec2f screen = canvas.GetApp().renderer.ScreenSize();
  const float scale = std::min(screen.x / Canvas::kDesignSize.x, screen.y / Canvas::kDesignSize.y);
  return Placement::At(screen / 2, 0, {scale, scale}) * canvas.GetObject().WorldPlacement().Inverse();
}

// One walk through the hierarchy. Outside of canvases it looks for the world's visuals or only for canvases.
void Painter::Collect(const Object& object, const Placement& outside, Surroundings around, bool interface,
                      std::vector<Item>& items) const {
  if (!object.Active()) return;
  Placement place = outside * object.LocalPlacement();
  for (const auto& component : object.Components()) {
    if (component->Running()) Enter(*component, place, around);
  }
  if (around.canvas && !interface) return;
  if (interface == (around.canvas != nullptr)) {
    for (const auto& component : object.Components()) {
      auto* visual = component->Running() ? ComponentCast<Visual>(component.get()) : nullptr;
      if (visual) items.push_back(ItemOf(*visual, place, around));
    }
  }
  for (const auto& child : object.children_) Collect(*child, place, around, interface, items);
}

// What a canvas, group, mask or the like makes of its object and all below it.
void Painter::Enter(Component& component, Placement& place, Surroundings& around) {
  if (const auto* canvas = ComponentCast<Canvas>(&component)) {
    if (!around.canvas) place = CanvasView(*canvas) * place;
    if (!around.canvas || canvas->ownOrder) {
      around.layer = canvas->layer;
      around.order = canvas->order;
    }
    around.canvas = canvas;
    around.touchable = around.touchable && canvas->touchable;
  } else if (const auto* group = ComponentCast<CanvasGroup>(&component)) {
    around.alpha *= group->alpha;
    around.touchable = around.touchable && group->touchable;
  } else if (const auto* one = ComponentCast<StandsAsOne>(&component)) {
    around.feet = place.origin.y - one->nearer;
  } else if (ComponentCast<Mask>(&component)) {
    const Rect inside = BoundsOf(place, component.GetObject().Rectangle());
    around.clip = around.clip ? around.clip->Intersection(inside) : inside;
  }
}

Painter::Item Painter::ItemOf(Visual& visual, const Placement& place, const Surroundings& around) {
  Item item{&visual, place, around.alpha, around.clip, false, around.layer, around.order};
  if (!around.canvas || ComponentCast<SpriteRenderer>(&visual)) {
    item.layer = visual.layer;
    item.order = visual.order;
  }
  if (!around.canvas) item.height = around.feet.value_or(place.origin.y) - visual.above;
  const Graphic* graphic = ComponentCast<Graphic>(&visual);
  item.touchable = around.canvas && around.touchable && graphic && graphic->touchable;
  return item;
}

std::vector<Painter::Item> Painter::World() const {
  std::vector<Item> items;
  for (const auto& root : app_.scenes.Roots()) Collect(*root, {}, {}, false, items);
  SortBackToFront(items);
  return items;
}

std::vector<Painter::Item> Painter::Interface() const {
  std::vector<Item> items;
  for (const auto& root : app_.scenes.Roots()) Collect(*root, {}, {}, true, items);
  SortBackToFront(items);
  return items;
}

void Painter::Show(const SceneCamera& camera, const std::vector<Item>& world) {
  Renderer& renderer = app_.renderer;
  renderer.Begin({.target = camera.target, .clear = camera.background});
  const Vec2f size = renderer.TargetSize();
  renderer.SetView(camera.View().View(size));
  const Rect& part = camera.viewport;
  if (part != Rect{0, 0, 1, 1}) {
    renderer.SetClip(Rect{part.x * size.x, part.y * size.y, part.width * size.x, part.height * size.y});
  }
  for (const Item& item : world) {
    if (camera.layers & (1u << int(item.visual->GetObject().layer))) item.visual->Draw(item.place, item.alpha);
  }
  renderer.End();
}

void Painter::Draw() {
  Renderer& renderer = app_.renderer;
  renderer.SetTime(float(app_.clock.time));
  std::vector<const SceneCamera*> cameras;
  for (const auto& root : app_.scenes.Roots()) {
    for (const SceneCamera* camera : root->GetInChildren<SceneCamera>()) {
      if (camera->Running()) cameras.push_back(camera);
    }
  }
  // Textures first: the screen's cameras may show them.
  const auto turn = [](const SceneCamera* camera) { return std::pair(!camera->target, camera->order); };
  std::ranges::stable_sort(cameras, {}, turn);
  const std::vector<Item> world = cameras.empty() ? std::vector<Item>{} : World();
  for (const SceneCamera* camera : cameras) Show(*camera, world);

  const bool empty = cameras.empty() || cameras.back()->target;
  renderer.Begin({.clear = empty ? std::optional(Color{0, 0, 0, 1}) : std::nullopt});
  for (const Item& item : Interface()) {
    if (item.clip != renderer.Clip()) renderer.SetClip(item.clip);
    item.visual->Draw(item.place, item.alpha);
  }
  renderer.End();
  renderer.Present();
}
