/*
 * Puts together the GLSL sources by which quads are drawn. One vertex shader serves all of them; a
 * fragment shader is a few defines, the common inputs, a name for each material value, a second
 * texture where one is asked for, and the Paint() from the table in SourceOf(). The lists of
 * values also settle where each value lies in the uniform array, so whoever fills that array must
 * count through them as FragmentSource() does.
 */
#include "engine/draw/shaders.h"

namespace {
// The order gives the slots. Each element takes a whole vector, even a single number, so these are
// 13 of the kShaderSlots.
constexpr ShaderValue kBody[] = {{"_AddColor", 4},    {"_DisolveValue"},  {"_OpenOutline"},   {"_StartColor", 4},
                                 {"_EndColor", 4},    {"_StartSize"},     {"_EndSize"},       {"_IntervalTime"},
                                 {"_OpenColorBlink"}, {"_BlinkColor", 4}, {"_BlinkInterval"}, {"_BlinkMax"},
                                 {"_BlinkMin"}};
constexpr ShaderValue kSector[] = {{"_MinAngle"},   {"_MaxAngle"}, {"_MinDistance"}, {"_MaxDistance"},
                                   {"_StartAlpha"}, {"_EndAlpha"}, {"_Color", 4}};
// Six elements each: the clips lie in slots 0 to 5, the alphas in 6 to 11.
constexpr ShaderValue kShadow[] = {{"_shadowClips", 4, 6}, {"_alphas", 1, 6}};
constexpr ShaderValue kGuide[] = {{"_Alpha"}, {"_CustomClipRect", 4}};
constexpr ShaderValue kBlur[] = {{"_Size"}};

// What Paint() has: `uv` in the texture page, `cell` in the quad (0 to 1 from its lower left), `screen` in the target
// (likewise), `tint` (premultiplied), `time` in seconds, `texel` (the size of a pixel in uv), `Picture(uv)`, which is
// empty beyond the sprite's limits where the shader asks for them, and the material's values by their names. Colours
// are premultiplied throughout.
constexpr const char* kCommon = R"(
precision highp float;
precision highp sampler2DArray;
uniform sampler2DArray page;
uniform vec4 values[SLOTS];
uniform vec4 region;
uniform vec2 texel;
uniform float time;
in vec2 uv;
flat in float layer;
in vec4 tint;
in vec2 cell;
in vec2 screen;
out vec4 result;
vec4 Picture(vec2 at) {
#ifdef LIMITS
  if (any(lessThan(at, region.xy)) || any(greaterThan(at, region.zw))) return vec4(0.0);
#endif
  return texture(page, vec3(at, layer));
}
// From 0 to 1 and back in `interval` seconds.
float Pulse(float interval) { return interval > 0.0 ? 0.5 - 0.5 * cos(6.2831853 * time / interval) : 0.0; }
)";

constexpr const char* kSpriteBody = "vec4 Paint() { return Picture(uv) * tint; }";

// The blink comes before the outline, which thus keeps its own colours, and the dissolving last,
// so that it eats both. The outline takes the highest alpha of 16 points on a circle, 22.5 degrees
// apart and `reach` pixels away, and shows only where the picture leaves room. For the dissolving,
// noise runs from 0 to 1: at a value of 1, `left` is at most 1 - 1.05 + 0.02 = -0.03, below the
// -0.02 where nothing remains; near 0 it is at least 0.02, and nothing is missing yet.
constexpr const char* kBodyBody = R"(
float Noise(vec2 p) {
  vec2 i = floor(p), f = fract(p);
  f = f * f * (3.0 - 2.0 * f);
  vec4 corner = fract(sin(vec4(dot(i, vec2(127.1, 311.7)), dot(i + vec2(1, 0), vec2(127.1, 311.7)),
                               dot(i + vec2(0, 1), vec2(127.1, 311.7)), dot(i + vec2(1, 1), vec2(127.1, 311.7)))) * 437.585);
  return mix(mix(corner.x, corner.y, f.x), mix(corner.z, corner.w, f.x), f.y);
}
vec4 Paint() {
  vec4 c = Picture(uv);
  c.rgb += _AddColor.rgb * c.a;
  if (_OpenColorBlink > 0.0)
    c.rgb = mix(c.rgb, _BlinkColor.rgb * c.a, clamp(mix(_BlinkMin, _BlinkMax, Pulse(_BlinkInterval)), 0.0, 1.0));
  if (_OpenOutline > 0.0) {
    float pulse = Pulse(_IntervalTime);
    float reach = mix(_StartSize, _EndSize, pulse);
    float around = 0.0;
    for (int i = 0; i < 16; i++) {
      float angle = float(i) * 0.3926991;
      around = max(around, Picture(uv + vec2(cos(angle), sin(angle)) * texel * reach).a);
    }
    vec4 edge = mix(_StartColor, _EndColor, pulse);
    c += vec4(edge.rgb, 1.0) * edge.a * around * (1.0 - c.a);
  }
  if (_DisolveValue > 0.0) {
    // The rim of what is left glows.
    float left = Noise(uv / texel * 0.18) * 0.7 + Noise(uv / texel * 0.5) * 0.3 - _DisolveValue * 1.05 + 0.02;
    c.rgb = mix(c.rgb, vec3(1.0, 0.75, 0.35) * c.a, 1.0 - smoothstep(0.0, 0.08, left));
    c *= smoothstep(-0.02, 0.0, left);
  }
  return clamp(c, 0.0, 1.0) * tint;
})";

// The weights add up to 1, so opaque white becomes a grey of 0.85. Alpha stays, and the colour,
// being premultiplied, needs no division.
constexpr const char* kGreyBody = R"(
vec4 Paint() {
  vec4 c = Picture(uv) * tint;
  return vec4(vec3(dot(c.rgb, vec3(0.299, 0.587, 0.114))) * 0.85, c.a);
})";

constexpr const char* kSectorBody = R"(
vec4 Paint() {
  vec2 p = cell - 0.5;
  float distance = length(p), width = fwidth(distance);
  float inside = smoothstep(-width, width, distance - _MinDistance + width * 2.0 * step(_MinDistance, 0.0)) *
                 (1.0 - smoothstep(-width, 0.0, distance - _MaxDistance));
  // How far the angle is from the middle of the sector, and from its nearer edge; in the quad's measure, for an even
  // edge at any distance.
  float beyond = abs(mod(degrees(atan(p.x, p.y)) - (_MinAngle + _MaxAngle) * 0.5 + 540.0, 360.0) - 180.0) -
                 (_MaxAngle - _MinAngle) * 0.5;
  if (_MaxAngle - _MinAngle < 360.0) inside *= 1.0 - smoothstep(-width, width, radians(beyond) * distance);
  float alpha = mix(_StartAlpha, _EndAlpha, clamp((distance - _MinDistance) / max(_MaxDistance - _MinDistance, 0.0001), 0.0, 1.0));
  return vec4(_Color.rgb, 1.0) * _Color.a * alpha * inside * tint.a;
})";

constexpr const char* kShadowBody = R"(
vec4 Paint() {
  float alpha = 0.0;
  for (int i = 0; i < 6; i++) {
    vec2 from = cell - _shadowClips(i).xy, to = _shadowClips(i).xy + _shadowClips(i).zw - cell;
    if (min(min(from.x, from.y), min(to.x, to.y)) >= 0.0) alpha = max(alpha, _alphas(i).x);
  }
  return Picture(uv) * tint * alpha;
})";

// Black with a hole, whose rectangle is given by two corners from -1 to 1 across the target. The
// soft rim of six pixels lies outside the hole, which stays fully clear. A rectangle without an
// area means no hole. Picture and tint play no part.
constexpr const char* kGuideBody = R"(
vec4 Paint() {
  vec2 p = screen * 2.0 - 1.0, soft = fwidth(p) * 6.0;
  vec2 edge = smoothstep(_CustomClipRect.xy - soft, _CustomClipRect.xy, p) *
              (1.0 - smoothstep(_CustomClipRect.zw, _CustomClipRect.zw + soft, p));
  bool open = _CustomClipRect.z > _CustomClipRect.x && _CustomClipRect.w > _CustomClipRect.y;
  return vec4(0.0, 0.0, 0.0, _Alpha * (open ? 1.0 - edge.x * edge.y : 1.0));
})";

// The waves go by `screen`, not `uv`, so they run on unbroken from one sprite to the next. The
// clamp stays half a pixel inside the region, as Picture() would be empty beyond it and leave gaps
// at the edges.
constexpr const char* kWaterBody = R"(
vec4 Paint() {
  vec2 wave = vec2(sin(screen.y * 60.0 + time * 1.7) + sin(screen.y * 23.0 - time * 1.1),
                   sin(screen.x * 45.0 + time * 1.3));
  vec4 c = Picture(clamp(uv + wave * texel * 1.5, region.xy + texel * 0.5, region.zw - texel * 0.5)) * tint;
  vec4 mirrored = Second(screen + wave * 0.0025);
  c.rgb = mix(c.rgb, mirrored.rgb * c.a, 0.45 * mirrored.a);
  c.rgb += 0.05 * smoothstep(1.2, 2.0, wave.x + wave.y) * c.a;
  return c;
})";

// `_Size` is the radius in pixels. The root spreads the samples evenly over the area instead of
// crowding them in the middle; their weight falls from 1 there to 0.4 at the rim, and the division
// by the sum keeps the brightness.
constexpr const char* kBlurBody = R"(
vec4 Paint() {
  vec2 low = region.xy + texel * 0.5, high = region.zw - texel * 0.5;
  vec4 sum = Picture(uv);
  float weight = 1.0;
  // A sunflower's pattern covers the disc evenly with few samples.
  for (int i = 1; i <= 28; i++) {
    float angle = float(i) * 2.3999632, far = sqrt(float(i) / 28.0), w = 1.0 - 0.6 * far;
    sum += w * Picture(clamp(uv + vec2(cos(angle), sin(angle)) * far * _Size * texel, low, high));
    weight += w;
  }
  return sum / weight * tint;
})";

}  // namespace

// The table must follow the order of the enum Shader: the assertion notices a missing entry, but
// not two that are swapped.
const ShaderSource& SourceOf(Shader shader) {
  static const ShaderSource sources[] = {
      {{}, kSpriteBody},
      {.values = kBody, .body = kBodyBody, .limits = true},
      {{}, kGreyBody},
      {kSector, kSectorBody},
      {kShadow, kShadowBody},
      {kGuide, kGuideBody},
      {.values = {}, .body = kWaterBody, .texture = "MainTex", .limits = true},
      {.values = kBlur, .body = kBlurBody, .limits = true},
  };
  static_assert(std::size(sources) == size_t(Shader::kCount));
  return sources[int(shader)];
}

// Positions come in pixels of the target from its lower left. In one of 200 by 100, the point 50,
// 25 has `screen` 0.25, 0.25 and lands at -0.5, 0.5, in the upper half, because of the turned
// rows. The locations must match the layout of the vertices.
std::string VertexSource() {
  return R"(#version 300 es
precision highp float;
uniform vec2 targetSize;
layout(location = 0) in vec2 position;
layout(location = 1) in vec2 pixel;
layout(location = 2) in vec4 color;
layout(location = 3) in vec2 part;
layout(location = 4) in float page;
out vec2 uv;
flat out float layer;
out vec4 tint;
out vec2 cell;
out vec2 screen;
void main() {
  uv = pixel;
  layer = page;
  tint = color;
  cell = part;
  screen = position / targetSize;
  // Rows of every target count from the top, as those of pictures do.
  gl_Position = vec4(screen.x * 2.0 - 1.0, 1.0 - screen.y * 2.0, 0.0, 1.0);
})";
}

std::string FragmentSource(Shader shader) {
  const ShaderSource& source = SourceOf(shader);
  // The version must be the very first line, and both defines must precede the common part, which
  // uses them.
  std::string text = "#version 300 es\n#define SLOTS " + std::to_string(kShaderSlots) + "\n";
  if (source.limits) text += "#define LIMITS\n";
  text += kCommon;
  int slot = 0;
  for (const ShaderValue& value : source.values) {
    std::string name = value.name, index = std::to_string(slot);
    // An array is called with its index and gives whole vectors, hence the .x behind _alphas(i) in
    // the shadow's body; a single number has its .x built in.
    text += value.count > 1   ? "#define " + name + "(i) values[" + index + " + i]\n"
            : value.width > 1 ? "#define " + name + " values[" + index + "]\n"
                              : "#define " + name + " values[" + index + "].x\n";
    slot += value.count;
  }
  // An empty name means no second texture. The region's y and w change places in the mix(), as its
  // rows count from the top but `at` from below.
  if (*source.texture) {
    text += R"(
uniform sampler2DArray secondPage;
uniform vec4 secondRegion;
uniform float secondLayer;
vec4 Second(vec2 at) {  // from 0 to 1, from the lower left
  return texture(secondPage, vec3(mix(secondRegion.xw, secondRegion.zy, clamp(at, 0.0, 1.0)), secondLayer));
}
)";
  }
  return text + source.body + "\nvoid main() { result = Paint(); }\n";
}
