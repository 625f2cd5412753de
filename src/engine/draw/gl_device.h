#pragma once
#include <GLES3/gl3.h>
#include <SDL.h>

#include <array>
#include <memory>
#include <span>

#include "engine/draw/image.h"
#include "engine/draw/renderer.h"
#include "engine/draw/shaders.h"

// The part of the renderer that talks to the graphics card: a window (or none to be seen) with its OpenGL ES 3 context,
// texture pages, and the call that draws a batch.

// Colours premultiplied with alpha; an alpha of zero with a colour adds light.
struct Vertex {
  Vec2f position;  // pixels of the target, from its lower left corner
  Vec2f pixel;     // from 0 to 1 in the texture page, from its top
  std::array<uint8_t, 4> color;
  std::array<uint16_t, 2> cell;  // from 0 to 65535 in the quad
  float layer;
};

struct Pages {
  GLuint texture = 0;
  int width = 0, height = 0, layers = 0;
};

// What must be the same for quads to share a draw call.
struct BatchState {
  Pages pages;
  Shader shader = Shader::Sprite;
  uint64_t values = 0;  // version of the material, 0 for a plain sprite
  Rect region;          // of the sprite in its page, for shaders that need it
  std::optional<Rect> scissor;
};

class GlDevice {
 public:
  static constexpr int kMaxQuads = 16384;  // in a batch, as many as 16-bit indices reach

  explicit GlDevice(const Renderer::Options& options);
  ~GlDevice();
  GlDevice(const GlDevice&) = delete;
  GlDevice& operator=(const GlDevice&) = delete;

  SDL_Window* Window() const { return window_; }
  void SetVerticalSync(bool on) { SDL_GL_SetSwapInterval(on); }
  bool HasVerticalSync() const { return SDL_GL_GetSwapInterval() != 0; }

  Pages NewPages(int width, int height, int layers);
  void DeletePages(const Pages& pages) { glDeleteTextures(1, &pages.texture); }
  void Copy(const Pages& from, const Pages& to);
  void Upload(const Pages& pages, int layer, int x, int y, const Image& premultiplied);

  void SetTarget(const Pages& pages);
  void Clear(const Color& color);
  // Values and second texture of the material that the next batches use.
  void SetMaterial(const Material& material, float time);
  void SetSecond(const Pages& pages, const Rect& region, int layer);
  void Draw(const BatchState& state, std::span<const Vertex> vertices);
  Image Read(const Pages& pages);
  void Present(const Pages& pages);

 private:
  struct Program {
    GLuint id = 0;
    GLint targetSize, values, region, texel, time, secondRegion, secondLayer;
  };
  const Program& Use(Shader shader);

  SDL_Window* window_ = nullptr;
  SDL_GLContext context_ = nullptr;
  std::array<Program, size_t(Shader::kCount)> programs_;
  GLuint vertices_ = 0, indices_ = 0, frame_ = 0;
  Pages target_;
};
