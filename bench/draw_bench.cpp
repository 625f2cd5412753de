#include <SDL.h>
#include <benchmark/benchmark.h>

#include <cmath>

#include "engine/draw/renderer.h"

// 5,000 blended sprites of 64 pixels on a screen of 1280 by 720, drawn by our renderer and by SDL's own. They cover
// the screen 22 times, so filling pixels decides. Each frame is read back, which waits for the last pixel.

namespace {

constexpr int kWidth = 1280, kHeight = 720, kSprites = 5000, kSize = 64;

Image Disc() {
  Image image(kSize, kSize);
  for (int y = 0; y < kSize; y++)
    for (int x = 0; x < kSize; x++) {
      float far = std::hypot(float(x) - 31.5f, float(y) - 31.5f) / 32;
      const uint8_t pixel[] = {255, uint8_t(x * 4), uint8_t(y * 4), uint8_t(far < 1 ? 200 * (1 - far) : 0)};
      std::copy_n(pixel, 4, image.At(x, y));
    }
  return image;
}

Vec2f PlaceOf(int sprite, int frame) {
  auto wrap = [](int value, int size) { return float(value % (size - kSize)); };
  return {wrap(sprite * 7919 + frame, kWidth), wrap(sprite * 104729 + frame, kHeight)};
}

void DrawSprites(benchmark::State& state) {
  Renderer renderer({.screen = Screen::Offscreen, .width = kWidth, .height = kHeight});
  Texture texture = renderer.NewTexture(Disc());
  Sprite sprite = renderer.Whole(texture.Id());
  int frame = 0;
  for (auto _ : state) {
    renderer.Begin({.clear = Color::Hex(0x203040)});
    for (int i = 0; i < kSprites; i++) {
      Vec2f at = PlaceOf(i, frame);
      renderer.Draw(sprite, {}, {at.x, at.y, kSize, kSize});
    }
    renderer.End();
    renderer.Present();
    benchmark::DoNotOptimize(renderer.Screenshot());
    frame++;
  }
  state.counters["drawCalls"] = renderer.LastFrame().drawCalls;
}

// What the processor does for it, without the pixels.
void PrepareSprites(benchmark::State& state) {
  Renderer renderer({.screen = Screen::None, .width = kWidth, .height = kHeight});
  Texture texture = renderer.NewTexture(kSize, kSize);
  Sprite sprite = renderer.Whole(texture.Id());
  for (auto _ : state) {
    renderer.Begin({.clear = Color::Hex(0x203040)});
    for (int i = 0; i < kSprites; i++) {
      Vec2f at = PlaceOf(i, 0);
      renderer.Draw(sprite, {}, {at.x, at.y, kSize, kSize});
    }
    renderer.End();
    renderer.Present();
  }
}

void DrawSpritesWithSdl(benchmark::State& state, const char* driver) {
  SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  SDL_SetHint(SDL_HINT_RENDER_DRIVER, driver);
  SDL_InitSubSystem(SDL_INIT_VIDEO);
  SDL_Window* window = SDL_CreateWindow("", 0, 0, kWidth, kHeight, SDL_WINDOW_HIDDEN | SDL_WINDOW_OPENGL);
  SDL_Renderer* renderer = SDL_CreateRenderer(window, -1, 0);
  Image disc = Disc();
  SDL_Texture* texture =
      SDL_CreateTexture(renderer, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STATIC, disc.width, disc.height);
  SDL_UpdateTexture(texture, nullptr, disc.pixels.data(), disc.width * 4);
  SDL_SetTextureBlendMode(texture, SDL_BLENDMODE_BLEND);
  SDL_SetTextureScaleMode(texture, SDL_ScaleModeLinear);  // as ours are; without, it is a quarter faster
  Image picture(kWidth, kHeight);
  int frame = 0;
  for (auto _ : state) {
    SDL_SetRenderDrawColor(renderer, 0x20, 0x30, 0x40, 255);
    SDL_RenderClear(renderer);
    for (int i = 0; i < kSprites; i++) {
      Vec2f at = PlaceOf(i, frame);
      SDL_FRect area{at.x, at.y, kSize, kSize};
      SDL_RenderCopyF(renderer, texture, nullptr, &area);
    }
    SDL_RenderReadPixels(renderer, nullptr, SDL_PIXELFORMAT_RGBA32, picture.pixels.data(), kWidth * 4);
    SDL_RenderPresent(renderer);
    frame++;
  }
  SDL_DestroyTexture(texture);
  SDL_DestroyRenderer(renderer);
  SDL_DestroyWindow(window);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

BENCHMARK(DrawSprites)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(DrawSpritesWithSdl, OpenGl, "opengl")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(DrawSpritesWithSdl, OpenGlEs, "opengles2")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(DrawSpritesWithSdl, Software, "software")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(PrepareSprites)->Unit(benchmark::kMillisecond);

}  // namespace
