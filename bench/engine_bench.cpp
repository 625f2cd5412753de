#include <benchmark/benchmark.h>

#include "engine/app.h"
#include "engine/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/kit.h"
#include "engine/ui/layout.h"
#include "engine/ui/widgets.h"

// Screens without a device to draw with: what the engine itself costs.

namespace {
struct Stage : App {
  Stage() : App({.screen = Screen::None}), canvas(scenes.New("Canvas")) {
    canvas.Add<Canvas>();
    Step(0.016f);
  }
  Object& canvas;
};

// A hundred cells, each an image with a text, in a button.
struct Cells final : Component {
  void OnCreate() override {
    GetObject().Add<GridLayout>().cell = {150, 90};
    for (int i = 0; i < 100; ++i) {
      Object& cell = Kit::AddButton(GetObject(), "Cell" + std::to_string(i), "Text");
      Kit::AddImage(cell, "Icon");
    }
  }
};

void OpenScreenOf300Widgets(benchmark::State& state) {
  Stage stage;
  for (auto _ : state) {
    Object& screen = stage.canvas.NewChild("Screen");
    screen.area = Area::Fill();
    screen.Add<Cells>();
    stage.Step(0.016f);
    screen.Destroy();
    stage.Step(0.016f);
  }
}
BENCHMARK(OpenScreenOf300Widgets)->Unit(benchmark::kMicrosecond);

void CopyScreenOf300Widgets(benchmark::State& state) {
  Stage stage;
  Object& screen = stage.canvas.NewChild("Screen");
  screen.Add<GridLayout>();
  for (int i = 0; i < 100; ++i) Kit::AddImage(Kit::AddButton(screen, "Cell", "Text"), "Icon");
  screen.SetActive(false);
  for (auto _ : state) stage.scenes.Copy(screen, &stage.canvas).DestroyNow();
}
BENCHMARK(CopyScreenOf300Widgets)->Unit(benchmark::kMicrosecond);

void FrameOfScreenOf300Widgets(benchmark::State& state) {
  Stage stage;
  Object& screen = stage.canvas.NewChild("Screen");
  screen.area = Area::Fill();
  screen.Add<Cells>();
  for (auto _ : state) stage.Step(0.016f);
}
BENCHMARK(FrameOfScreenOf300Widgets)->Unit(benchmark::kMicrosecond);

void FrameOfWorldWith5000Sprites(benchmark::State& state) {
  Stage stage;
  Object& world = stage.scenes.New("World");
  world.Add<SceneCamera>();
  for (int i = 0; i < 5000; ++i) {
    Object& object = world.NewChild("Sprite");
    object.SetPosition({float(i % 100), float(i / 100)});
    object.Add<SpriteRenderer>();
  }
  for (auto _ : state) stage.Step(0.016f);
}
BENCHMARK(FrameOfWorldWith5000Sprites)->Unit(benchmark::kMicrosecond);

struct NumberRow final : Component, Widgets {
  Text name{*this, "name"};
  Text level{*this, "level"};
  void OnCreate() override { BindWidgets(GetObject()); }
};

struct Page final : Component, Widgets {
  RowList<NumberRow> rows{*this, "rows"};
  void OnCreate() override { BindWidgets(GetObject()); }
};

// One frame of a list that moves by a row and a half.
void ScrollListOf10000Rows(benchmark::State& state) {
  Stage stage;
  Object& screen = stage.canvas.NewChild("Screen");
  screen.area = Area::Fill();
  Page& page = screen.Add<Page>();
  page.rows.Show(10'000, [](NumberRow& row, int i) {
    row.name.Set("Row " + std::to_string(i));
    row.level.Set(std::to_string(i % 60));
  });
  float position = 0;
  for (auto _ : state) {
    position = position > 900'000 ? 0 : position + 150;
    page.rows->SetScrollPosition(position);
    stage.Step(0.016f);
  }
}
BENCHMARK(ScrollListOf10000Rows)->Unit(benchmark::kMicrosecond);
}  // namespace
