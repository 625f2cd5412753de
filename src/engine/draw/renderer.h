#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "engine/draw/image.h"
#include "engine/draw/material.h"
#include "engine/geometry.h"

// Everything seen goes through the renderer, and it knows nothing of scenes: it is given quads in the order in which
// they lie upon each other. Pictures share large texture pages, so that sprites, widgets and letters that follow one
// another are one draw call, until the material, the clipping or the target changes.
//
//   renderer.Begin({.clear = Color::Hex(0x101820)});
//   renderer.SetView(camera.View(renderer.TargetSize()));
//   renderer.Draw(sprite, Placement::At({3, 2}), sprite.Bounds());
//   renderer.End();
//   renderer.Present();
//
// Pixels of a target count from its lower left corner, like all points here.

class Renderer;
struct SDL_Window;

enum class Screen : uint8_t {
  Window,
  Offscreen,  // draws as a window does, without a display
  None        // draws nothing, at next to no cost
};

// Owns a texture of a renderer, which must outlive it.
class Texture {
 public:
  Texture() = default;
  Texture(Renderer& renderer, TextureId id) : renderer_(&renderer), id_(id) {}
  Texture(Texture&& other) noexcept : renderer_(other.renderer_), id_(std::exchange(other.id_, {})) {}
  Texture& operator=(Texture&& other) noexcept {
    std::swap(renderer_, other.renderer_);
    std::swap(id_, other.id_);
    return *this;
  }
  ~Texture();

  TextureId Id() const { return id_; }
  explicit operator bool() const { return bool(id_); }

 private:
  Renderer* renderer_ = nullptr;
  TextureId id_;
};

// A part of a texture with its measures. A plain value: copy it freely. A default one is "no sprite" and draws nothing.
struct Sprite {
  std::string name{};
  TextureId texture{};
  Rect pixels{};            // in the texture, whose rows count from the top
  Vec2f pivot{0.5f, 0.5f};  // fraction of the size
  float pixelsPerUnit = 1;
  float left = 0, bottom = 0, right = 0, top = 0;  // edges that keep their width when it is stretched, in pixels

  explicit operator bool() const { return bool(texture); }
  Vec2f Size() const { return pixels.Size() / pixelsPerUnit; }
  Rect Bounds() const { return Bounds(Size()); }  // around the pivot
  Rect Bounds(Vec2f size) const { return {-pivot.x * size.x, -pivot.y * size.y, size.x, size.y}; }
  bool HasEdges() const { return left + bottom + right + top > 0; }
};

// What a camera shows: world to pixels and back.
struct Camera {
  Vec2f position{};
  float angle = 0;
  float halfHeight = 5;       // of the seen part of the world
  Rect viewport{0, 0, 1, 1};  // part of the target; moving it shakes the picture

  Placement View(Vec2f targetSize) const;  // its Inverse() leads from pixels to the world
};

struct Corner {
  Vec2f position{};  // through the view
  Vec2f pixel{};     // in the texture, whose rows count from the top
  Color color{};
};
using Quad = std::array<Corner, 4>;  // lower left, lower right, upper right, upper left

class Renderer {
 public:
  struct Options {
    Screen screen = Screen::Window;
    int width = 1280, height = 720;
    std::string title{};
    bool verticalSync = true;
  };
  explicit Renderer(const Options& options);  // throws std::runtime_error where there is no display or no OpenGL ES 3
  ~Renderer();

  // --- Screen
  bool HasDevice() const { return device_ != nullptr; }
  SDL_Window* Window() const;       // for its events; none without one
  Vec2f FromWindow(Vec2f p) const;  // the pixel that an event means
  Vec2f ScreenSize() const;         // of the picture; follows the window from frame to frame
  void Resize(int width, int height);
  void SetResolution(float rate);  // draws rate times the window's pixels, which then shows them enlarged
  void SetVerticalSync(bool on);
  bool HasVerticalSync() const;
  void Present();
  Image Screenshot();  // of what was drawn last; empty without a device

  // --- Textures
  Texture NewTexture(const Image& image);
  Texture NewTexture(int width, int height);  // empty
  // Its picture is made beside the frames, and nothing is drawn of it before that is there.
  Texture NewTexture(int width, int height, std::function<Image()> make);
  bool HasAllPictures() const;
  bool waitsForPictures;  // drawing does; so it is without a window, where no screenshot may lack any
  void Update(TextureId texture, int x, int y, const Image& image);  // a part, x and y from the upper left corner
  Texture NewRenderTexture(int width, int height);                   // can be a target
  Vec2f TextureSize(TextureId texture) const;                        // zero for one that is gone
  Image Read(TextureId renderTexture);
  Sprite Whole(TextureId texture) const;  // one unit a pixel

  // --- A pass: the quads drawn into one target. Passes don't nest: draw a render texture before what shows it.
  struct Pass {
    TextureId target{};            // none: the screen
    std::optional<Color> clear{};  // none: draws over what is there
  };
  void Begin(const Pass& pass);
  void End();
  Vec2f TargetSize() const;

  // --- State of the pass, which starts with pixels as they are and no clipping
  void SetView(const Placement& toPixels) { view_ = toPixels; }
  const Placement& View() const { return view_; }
  void SetClip(std::optional<Rect> pixels);
  const std::optional<Rect>& Clip() const { return clip_; }
  void SetTime(float seconds) { time_ = seconds; }  // before a pass: what blinks, flows and pulses goes by this

  // --- Quads
  enum class Fill : uint8_t { Stretch, Tile };
  struct Look {
    Color color{};
    const Material* material = nullptr;  // none: a plain sprite
    Fill fill = Fill::Stretch;           // edges keep their width either way
    bool add = false;                    // light upon what lies below
  };
  void Draw(const Sprite& sprite, const Placement& place, const Rect& area, const Look& look);
  void Draw(const Sprite& sprite, const Placement& place, const Rect& area) { Draw(sprite, place, area, Look{}); }
  void DrawRect(const Placement& place, const Rect& area, const Color& color, const Material* material = nullptr);
  void Draw(std::span<const Quad> quads, TextureId texture, const Material* material = nullptr);

  struct Counts {
    int quads = 0, drawCalls = 0;
  };
  Counts LastFrame() const;  // up to the last Present()

 private:
  friend class Texture;
  struct Held;   // a texture
  struct Book;   // all of them, and the pages in which they lie
  struct Point;  // a corner on its way into the batch
  struct Batch;

  void FitScreen();
  const Held* Find(TextureId texture) const;
  const Held* FindToDraw(TextureId texture);
  TextureId Keep(const Held& held);
  Texture Place(int width, int height);
  void Upload(const Held& held, const Image& framed);
  void TakePictures();
  void Release(TextureId texture);
  void UseMaterial(const Held& texture, const Material* material, const Rect& pixels);
  static bool IsUpright(const std::array<Point, 4>& corners);
  static std::array<Point, 4> Cut(const std::array<Point, 4>& corners, const Rect& limits);
  void Add(std::array<Point, 4> corners);
  void Flush();

  Options options_;
  std::unique_ptr<class GlDevice> device_;
  std::unique_ptr<Book> book_;
  std::unique_ptr<Batch> batch_;
  Texture screen_;
  float resolution_ = 1;
  Placement view_;
  std::optional<Rect> clip_;
  float time_ = 0;
};
