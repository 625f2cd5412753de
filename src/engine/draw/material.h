#pragma once
#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/geometry.h"

// How a quad is painted: one of a few shaders, and the values that it reads by name. Materials are plain values. A
// renderer that changes a shared one copies it first; copies that nobody changed still draw in one batch.

enum class Shader : uint8_t {
  Sprite,  // the picture times the colour
  Body,    // _AddColor, _DisolveValue (1: gone); _OpenOutline with _StartColor _EndColor, _StartSize _EndSize
         // (pixels of the picture), _IntervalTime; _OpenColorBlink with _BlinkColor _BlinkInterval _BlinkMax _BlinkMin
  Grey,           // drained of colour: what can't be used now
  SectorWarning,  // part of a ring around the quad's centre: _MinAngle _MaxAngle (degrees, clockwise from the top),
                  // _MinDistance _MaxDistance (0.5 reaches the edge), _StartAlpha _EndAlpha (inner, outer), _Color
  Shadow,         // parts of the quad, _shadowClips: up to six of x, y, width, height (0 to 1); _alphas: one for each
  GuideMask,      // darkness _Alpha but for _CustomClipRect: left, bottom, right, top of the screen, from -1 to 1
  Water,          // waves over the picture and, in them, what the texture MainTex shows
  Blur,           // _Size: reach in pixels of the picture
  kCount
};

// A texture that a renderer holds; see Texture in renderer.h. The id of a texture that is gone draws nothing.
struct TextureId {
  uint32_t slot = 0, generation = 0;
  explicit operator bool() const { return generation != 0; }
  bool operator==(const TextureId&) const = default;
};

class Material {
 public:
  explicit Material(Shader shader = Shader::Sprite);

  Shader GetShader() const { return shader_; }
  void SetShader(Shader shader);

  // A value that was never set reads as zeros.
  void Set(std::string_view name, float value) { Set(name, std::span(&value, 1)); }
  void Set(std::string_view name, const Color& value);
  void Set(std::string_view name, std::span<const float> values);
  void Set(std::string_view name, std::initializer_list<float> values) { Set(name, std::span(values)); }
  float Get(std::string_view name) const;
  std::span<const float> GetAll(std::string_view name) const;

  void SetTexture(std::string_view name, TextureId texture);
  TextureId GetTexture(std::string_view name) const;

  // Changes with every change of content, and is the same for copies.
  uint64_t Version() const { return version_; }
  // It paints as Shader::Sprite does: a body without any effect at the moment.
  bool IsPlain() const;
  // How far it paints beyond the picture, in the picture's pixels: the outline of a body.
  float Margin() const;

 private:
  void Changed();

  Shader shader_;
  uint64_t version_ = 0;
  std::vector<std::pair<std::string, std::vector<float>>> values_;
  std::vector<std::pair<std::string, TextureId>> textures_;
};
