/*
 * Does the drawing on OpenGL ES 3, in a window or a hidden one made through SDL. Pictures live in
 * array textures, and batches of quads are drawn into the first layer of whichever was last made
 * the target; presenting then copies such a picture to the window. Colours are premultiplied by
 * alpha throughout, from upload to blending, and only reading back undoes it. Targets are stored
 * top row first, which is why scissors and the final copy turn y over. Shader programs are built
 * when first used and kept.
 */
#include "engine/draw/gl_device.h"

#include <algorithm>
#include <cstddef>
#include <stdexcept>
#include <vector>

namespace {
GLuint Compile(GLenum kind, const std::string& source) {
  GLuint shader = glCreateShader(kind);
  const char* text = source.c_str();
  glShaderSource(shader, 1, &text, nullptr);
  glCompileShader(shader);
  GLint done = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &done);
  if (done) return shader;
  char log[2000];
  glGetShaderInfoLog(shader, sizeof log, nullptr, log);
  throw std::runtime_error(std::string("A shader does not compile: ") + log);
}

[[noreturn]] void Fail(const char* what) { throw std::runtime_error(std::string(what) + ": " + SDL_GetError()); }

}  // namespace

GlDevice::GlDevice(const Renderer::Options& options) {
  bool shown = options.screen == Screen::Window;
  // SDL picks its driver when video starts, so both hints must be set before that.
  if (!shown) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");  // without a driver, GLX would end the program
  if (SDL_InitSubSystem(SDL_INIT_VIDEO)) Fail("There is no display");
  // Without a display SDL falls back on a driver that shows nothing, which only helps those who asked for it.
  std::string driver = SDL_GetCurrentVideoDriver();
  if (shown && !SDL_getenv("SDL_VIDEODRIVER") && (driver == "offscreen" || driver == "dummy")) {
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    throw std::runtime_error("There is no display");
  }
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_DOUBLEBUFFER, 1);
  uint32_t flags = SDL_WINDOW_OPENGL | (shown ? SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI : SDL_WINDOW_HIDDEN);
  window_ = SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, options.width,
                             options.height, flags);
  if (window_) context_ = SDL_GL_CreateContext(window_);
  // A constructor that throws gets no destructor call, so what exists is taken down by hand. The
  // error text is read first, as the SDL calls of the cleanup may replace it.
  if (!context_) {
    std::string error = SDL_GetError();
    if (window_) SDL_DestroyWindow(window_);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    throw std::runtime_error("OpenGL ES 3 is not available: " + error);
  }
  SetVerticalSync(shown && options.verticalSync);

  std::vector<uint16_t> indices;
  indices.reserve(kMaxQuads * 6);
  // Two triangles for each quad; the second quad gets 4, 5, 6, 4, 6, 7. The indices have 16 bits,
  // which holds for at most 16384 quads.
  for (int quad = 0; quad < kMaxQuads; quad++)
    for (int corner : {0, 1, 2, 0, 2, 3}) indices.push_back(uint16_t(quad * 4 + corner));
  glGenBuffers(1, &indices_);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size() * 2), indices.data(), GL_STATIC_DRAW);

  glGenBuffers(1, &vertices_);
  glBindBuffer(GL_ARRAY_BUFFER, vertices_);
  // An attribute remembers the buffer bound at this moment, so the vertex buffer must be bound
  // first. Draw() can then refill that buffer without describing it again. With `fraction`, whole
  // numbers arrive as 0 to 1: a byte of 255 is 1.
  auto attribute = [](int index, int size, GLenum type, bool fraction, size_t offset) {
    glEnableVertexAttribArray(index);
    glVertexAttribPointer(index, size, type, fraction, sizeof(Vertex), reinterpret_cast<void*>(offset));
  };
  attribute(0, 2, GL_FLOAT, false, offsetof(Vertex, position));
  attribute(1, 2, GL_FLOAT, false, offsetof(Vertex, pixel));
  attribute(2, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, color));
  attribute(3, 2, GL_UNSIGNED_SHORT, true, offsetof(Vertex, cell));
  attribute(4, 1, GL_FLOAT, false, offsetof(Vertex, layer));

  glGenFramebuffers(1, &frame_);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glEnable(GL_BLEND);
  // The source is added as it is, since its colour already contains its alpha.
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}

GlDevice::~GlDevice() {
  // Textures, buffers and programs go with the context, which is deleted while its window still
  // exists.
  SDL_GL_DeleteContext(context_);
  SDL_DestroyWindow(window_);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

Pages GlDevice::NewPages(int width, int height, int layers) {
  Pages pages{0, width, height, layers};
  glGenTextures(1, &pages.texture);
  glBindTexture(GL_TEXTURE_2D_ARRAY, pages.texture);
  // Storage made this way can't change its size later; more room means new pages, with Copy() to
  // carry the content over.
  glTexStorage3D(GL_TEXTURE_2D_ARRAY, 1, GL_RGBA8, width, height, layers);
  for (auto [name, value] : {std::pair{GL_TEXTURE_MIN_FILTER, GL_LINEAR},
                             {GL_TEXTURE_MAG_FILTER, GL_LINEAR},
                             {GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE},
                             {GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE}})
    glTexParameteri(GL_TEXTURE_2D_ARRAY, name, value);
  return pages;
}

// Reads through the framebuffer and writes to the bound texture, layer by layer. `to` must be at
// least as large as `from`, in layers too.
void GlDevice::Copy(const Pages& from, const Pages& to) {
  glBindFramebuffer(GL_FRAMEBUFFER, frame_);
  glBindTexture(GL_TEXTURE_2D_ARRAY, to.texture);
  for (int layer = 0; layer < from.layers; layer++) {
    glFramebufferTextureLayer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, from.texture, 0, layer);
    glCopyTexSubImage3D(GL_TEXTURE_2D_ARRAY, 0, 0, 0, layer, 0, 0, from.width, from.height);
  }
  // The loop has attached other layers to the shared framebuffer, so the target is attached again.
  if (target_.texture) SetTarget(target_);
}

void GlDevice::Upload(const Pages& pages, int layer, int x, int y, const Image& premultiplied) {
  glBindTexture(GL_TEXTURE_2D_ARRAY, pages.texture);
  glTexSubImage3D(GL_TEXTURE_2D_ARRAY, 0, x, y, layer, premultiplied.width, premultiplied.height, 1, GL_RGBA,
                  GL_UNSIGNED_BYTE, premultiplied.pixels.data());
}

void GlDevice::SetTarget(const Pages& pages) {
  target_ = pages;
  glBindFramebuffer(GL_FRAMEBUFFER, frame_);
  glFramebufferTextureLayer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, pages.texture, 0, 0);
  glViewport(0, 0, pages.width, pages.height);
}

void GlDevice::Clear(const Color& color) {
  // A scissor left on by the last batch would limit the clearing as well. The colour is
  // premultiplied like the rest: red at half alpha is stored as 0.5, 0, 0, 0.5.
  glDisable(GL_SCISSOR_TEST);
  glClearColor(color.r * color.a, color.g * color.a, color.b * color.a, color.a);
  glClear(GL_COLOR_BUFFER_BIT);
}

const GlDevice::Program& GlDevice::Use(Shader shader) {
  Program& program = programs_[size_t(shader)];
  if (program.id) {
    glUseProgram(program.id);
    return program;
  }
  GLuint vertex = Compile(GL_VERTEX_SHADER, VertexSource());
  GLuint fragment = Compile(GL_FRAGMENT_SHADER, FragmentSource(shader));
  program.id = glCreateProgram();
  glAttachShader(program.id, vertex);
  glAttachShader(program.id, fragment);
  glLinkProgram(program.id);
  // Only marks them: a shader attached to a program lives on until the program lets go of it.
  glDeleteShader(vertex);
  glDeleteShader(fragment);
  GLint done = 0;
  glGetProgramiv(program.id, GL_LINK_STATUS, &done);
  if (!done) throw std::runtime_error("A shader does not link");
  glUseProgram(program.id);
  auto find = [&](const char* name) { return glGetUniformLocation(program.id, name); };
  program.targetSize = find("targetSize");
  program.values = find("values");
  program.region = find("region");
  program.texel = find("texel");
  program.time = find("time");
  program.secondRegion = find("secondRegion");
  program.secondLayer = find("secondLayer");
  // Uniforms are set in the program in use, so this must follow glUseProgram. Where the shader has
  // no such name the location is -1, which OpenGL ignores.
  glUniform1i(find("secondPage"), 1);
  return program;
}

void GlDevice::SetMaterial(const Material& material, float time) {
  const Program& program = Use(material.GetShader());
  std::array<std::array<float, 4>, kShaderSlots> slots{};
  int slot = 0;
  // A value takes `count` slots of four floats and fills only `width` of each: with a width of 2
  // and a count of 3, number 5 goes to the third slot, second place. Slots are passed over even
  // when numbers are missing, so later values keep their places and the gaps stay 0.
  for (const ShaderValue& value : SourceOf(material.GetShader()).values) {
    std::span<const float> numbers = material.GetAll(value.name);
    size_t count = std::min(numbers.size(), size_t(value.width) * value.count);
    for (size_t i = 0; i < count; i++) slots[slot + i / value.width][i % value.width] = numbers[i];
    slot += value.count;
  }
  glUniform4fv(program.values, kShaderSlots, slots[0].data());
  glUniform1f(program.time, time);
}

void GlDevice::SetSecond(const Pages& pages, const Rect& region, int layer) {
  const Program& program = Use(Shader::Water);
  glActiveTexture(GL_TEXTURE1);
  glBindTexture(GL_TEXTURE_2D_ARRAY, pages.texture);
  // Back to the first unit, because the other functions bind their textures without choosing one.
  glActiveTexture(GL_TEXTURE0);
  glUniform4f(program.secondRegion, region.x, region.y, region.x + region.width, region.y + region.height);
  glUniform1f(program.secondLayer, float(layer));
}

void GlDevice::Draw(const BatchState& state, std::span<const Vertex> vertices) {
  const Program& program = Use(state.shader);
  glUniform2f(program.targetSize, float(target_.width), float(target_.height));
  if (state.shader != Shader::Sprite) {
    const Rect& region = state.region;
    glUniform4f(program.region, region.x, region.y, region.x + region.width, region.y + region.height);
    glUniform2f(program.texel, 1.0f / float(state.pages.width), 1.0f / float(state.pages.height));
  }
  if (state.scissor) {
    // OpenGL counts rows from 0 where the target keeps its top. In a target 600 high, a scissor
    // from y 100 to 250 becomes rows 350 to 500. A negative width or height would be an error,
    // hence the zeros.
    Vec2f min = state.scissor->Min(), max = state.scissor->Max();
    int left = int(std::round(min.x)), right = int(std::round(max.x));
    int top = target_.height - int(std::round(max.y)), bottom = target_.height - int(std::round(min.y));
    glEnable(GL_SCISSOR_TEST);
    glScissor(left, top, std::max(0, right - left), std::max(0, bottom - top));
  } else {
    glDisable(GL_SCISSOR_TEST);
  }
  glBindTexture(GL_TEXTURE_2D_ARRAY, state.pages.texture);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size_bytes()), vertices.data(), GL_STREAM_DRAW);
  // Four vertices make six indices, so 40 vertices draw 60. The batch must not have more quads
  // than the index buffer was made for.
  glDrawElements(GL_TRIANGLES, GLsizei(vertices.size() / 4 * 6), GL_UNSIGNED_SHORT, nullptr);
}

Image GlDevice::Read(const Pages& pages) {
  Image image(pages.width, pages.height);
  // A copy, as SetTarget() overwrites the member.
  Pages before = target_;
  SetTarget(pages);
  glReadPixels(0, 0, pages.width, pages.height, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
  if (before.texture) SetTarget(before);
  // Divides the alpha out again, rounding to the nearest: 64 at alpha 128 gives (64 * 255 + 64) /
  // 128 = 128. Alpha 0 can't be divided by, and 255 changes nothing.
  for (size_t i = 0; i < image.pixels.size(); i += 4) {
    int alpha = image.pixels[i + 3];
    if (alpha == 0 || alpha == 255) continue;
    for (int channel = 0; channel < 3; channel++)
      image.pixels[i + channel] = uint8_t(std::min(255, (image.pixels[i + channel] * 255 + alpha / 2) / alpha));
  }
  return image;
}

void GlDevice::Present(const Pages& pages) {
  int width = 0, height = 0;
  SDL_GL_GetDrawableSize(window_, &width, &height);
  // Binds the pages for reading and drawing; the next line then turns only the drawing to the
  // window. It stays so afterwards, so SetTarget() must come before anything else is drawn. The
  // scissor is off because it would clip the copy too.
  SetTarget(pages);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
  glDisable(GL_SCISSOR_TEST);
  // Upside down: the window's rows count from the bottom.
  glBlitFramebuffer(0, 0, pages.width, pages.height, 0, height, width, 0, GL_COLOR_BUFFER_BIT, GL_LINEAR);
  SDL_GL_SwapWindow(window_);
}
