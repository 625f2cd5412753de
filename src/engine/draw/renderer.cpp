#include "engine/draw/renderer.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <future>

#include "engine/draw/gl_device.h"
#include "engine/draw/shelves.h"

namespace {
constexpr int kPageSize = 2048;

std::array<uint8_t, 4> Premultiplied(const Color& c, bool add) {
  auto byte = [](float f) { return uint8_t(std::clamp(f, 0.0f, 1.0f) * 255 + 0.5f); };
  return {byte(c.r * c.a), byte(c.g * c.a), byte(c.b * c.a), add ? uint8_t(0) : byte(c.a)};
}

// One piece of a sprite along one axis: from `from` to `to` of the area, from `low` to `high` of the picture's pixels.
struct Span {
  float from, to, low, high;
};

// Edges keep their width, or share the length where they are too wide for it; what is between them is stretched or
// repeated.
void Divide(std::vector<Span>& spans, float length, float pixels, float first, float last, float pixelsPerUnit,
            bool tile) {
  spans.clear();
  float start = first / pixelsPerUnit, end = last / pixelsPerUnit;
  if (start + end > length) {
    float squeeze = length / (start + end);
    start *= squeeze;
    end *= squeeze;
  }
  if (start > 0) spans.push_back({0, start, 0, first});
  float stop = length - end, step = (pixels - first - last) / pixelsPerUnit;
  if (tile && step > 0) {
    for (float at = start; at < stop - 0.001f * step; at += step) {
      float part = std::min(1.0f, (stop - at) / step);
      spans.push_back({at, at + part * step, first, first + part * (pixels - first - last)});
    }
  } else if (stop > start) {
    spans.push_back({start, stop, first, pixels - last});
  }
  if (end > 0) spans.push_back({stop, length, pixels - last, pixels});
}

// Of a texture in the shared pages: keeps neighbours from shining in at the edges. A page's own edge needs none.
struct Gap {
  int x = 0, y = 0;

  Gap(int width, int height) {
    if (width > kPageSize || height > kPageSize) return;  // it has pages of its own
    x = width + 2 <= kPageSize ? 1 : 0;
    y = height + 2 <= kPageSize ? 1 : 0;
  }
};

// The outermost pixels are repeated in the gap around the picture, so that its edges stay what they are when it is
// enlarged or stands between two pixels.
Image Framed(const Image& image) {
  const Gap gap(image.width, image.height);
  Image framed(image.width + 2 * gap.x, image.height + 2 * gap.y);
  const size_t row = size_t(image.width) * 4;
  for (int y = 0; y < framed.height; y++) {
    const uint8_t* from = image.At(0, std::clamp(y - gap.y, 0, image.height - 1));
    std::copy_n(from, row, framed.At(gap.x, y));
    if (gap.x == 0) continue;
    std::copy_n(from, 4, framed.At(0, y));
    std::copy_n(from + row - 4, 4, framed.At(framed.width - 1, y));
  }
  return framed;
}

Image Premultiplied(Image image) {
  uint8_t* const end = image.pixels.data() + image.pixels.size();
  for (uint8_t* pixel = image.pixels.data(); pixel != end; pixel += 4) {
    const int alpha = pixel[3];
    if (alpha == 255) continue;
    for (int channel = 0; channel < 3; channel++) pixel[channel] = uint8_t((pixel[channel] * alpha + 127) / 255);
  }
  return image;
}

}  // namespace

struct Renderer::Held {
  uint32_t generation = 1;
  bool used = false;
  bool isAwaited = false;  // its picture
  Pages pages;             // its own; empty where it lies in the shared ones
  int page = 0;            // of the shared ones
  int layer = 0, x = 0, y = 0, width = 0, height = 0;
};

// Small textures lie side by side in shared pages, which are layers of arrays: whatever lies in one array can be drawn
// in one call. A page is swept when its last texture is gone, as happens when a scene's assets are released. 5,000
// sprites take 0.4 ms to prepare, and filling their pixels as long as in SDL's renderer: see bench/draw_bench.cpp.
//
// Software clears new pages while a frame waits, some 10 ms for each. So as soon as one page isn't enough, there is
// room at once for all that is usually shown; later ones come one by one, each an array of its own.
struct Renderer::Book {
  struct Page {
    Pages array;
    int layer = 0;
    Shelves shelves{kPageSize, kPageSize};
    int users = 0;
  };
  struct Awaited {
    TextureId texture;
    std::function<Image()> make;
    std::future<Image> picture;

    void Begin() {
      if (!picture.valid()) picture = std::async(std::launch::async, std::move(make));
    }
    bool IsThere() const {
      return picture.valid() && picture.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    }
  };
  std::vector<Held> held;
  std::vector<Page> pages;
  std::vector<Awaited> awaited;  // pictures, in the order in which they were asked for
  Texture white;

  const Pages& PagesOf(const Held& texture) const {
    return texture.pages.width ? texture.pages : pages[texture.page].array;
  }

  void AddPages(GlDevice* device) {
    constexpr int kUsual = 16;  // that a hall with its screens needs, or a battle
    const bool isFirstFull = pages.size() == 1;
    Pages array{0, kPageSize, kPageSize, isFirstFull ? kUsual : 1};
    if (device) array = device->NewPages(array.width, array.height, array.layers);
    if (isFirstFull) {
      if (device) device->Copy(pages[0].array, array), device->DeletePages(pages[0].array);
      pages[0].array = array;
    }
    for (int layer = isFirstFull ? 1 : 0; layer < array.layers; layer++) {
      pages.push_back({.array = array, .layer = layer});
    }
  }
};

struct Renderer::Point {
  Vec2f position, pixel, cell;  // in the target, in the page (0 to 1), in the quad (0 to 1)
  Color color;
};

struct Renderer::Batch {
  BatchState state;
  std::vector<Vertex> vertices;
  Vec2f targetSize;
  float layer = 0;
  bool add = false;
  std::vector<Span> across, up;
  Counts counts, last;
};

Texture::~Texture() {
  if (id_) renderer_->Release(id_);
}

Placement Camera::View(Vec2f targetSize) const {
  float scale = targetSize.y / (2 * halfHeight);
  Vec2f center = viewport.Center() * targetSize;
  Placement place = Placement::At(center, -angle, {scale * viewport.height, scale * viewport.height});
  place.origin += place.Turn(-position);
  return place;
}

// ---------------------------------------------------------------------------------------------------------------------
// Screen

Renderer::Renderer(const Options& options)
    : waitsForPictures(options.screen != Screen::Window),
      options_(options),
      book_(std::make_unique<Book>()),
      batch_(std::make_unique<Batch>()) {
  if (options.screen != Screen::None) device_ = std::make_unique<GlDevice>(options);
  Image white(4, 4);
  std::ranges::fill(white.pixels, 255);
  book_->white = NewTexture(white);
  FitScreen();
}

Renderer::~Renderer() {
  screen_ = {};
  book_->white = {};
}

SDL_Window* Renderer::Window() const { return options_.screen == Screen::Window ? device_->Window() : nullptr; }

Vec2f Renderer::FromWindow(Vec2f p) const {
  int width = options_.width, height = options_.height;
  if (Window()) SDL_GetWindowSize(Window(), &width, &height);
  Vec2f size = ScreenSize();
  return {p.x * size.x / float(width), size.y - p.y * size.y / float(height)};
}

Vec2f Renderer::ScreenSize() const { return TextureSize(screen_.Id()); }

void Renderer::Resize(int width, int height) {
  options_.width = width;
  options_.height = height;
  if (Window()) SDL_SetWindowSize(Window(), width, height);
  FitScreen();
}

void Renderer::SetResolution(float rate) {
  resolution_ = std::clamp(rate, 0.1f, 2.0f);
  FitScreen();
}

void Renderer::FitScreen() {
  int width = options_.width, height = options_.height;
  if (Window()) SDL_GL_GetDrawableSize(Window(), &width, &height);
  width = std::max(1, int(float(width) * resolution_));
  height = std::max(1, int(float(height) * resolution_));
  if (ScreenSize() != Vec2f{float(width), float(height)}) screen_ = NewRenderTexture(width, height);
}

bool Renderer::HasVerticalSync() const { return Window() && device_->HasVerticalSync(); }

void Renderer::SetVerticalSync(bool on) {
  if (Window()) device_->SetVerticalSync(on);
}

void Renderer::Present() {
  batch_->last = std::exchange(batch_->counts, {});
  if (!waitsForPictures) TakePictures();
  if (!device_) return;
  if (!Window()) return glFlush();
  device_->Present(book_->PagesOf(*Find(screen_.Id())));
  FitScreen();
}

Image Renderer::Screenshot() { return Read(screen_.Id()); }

Renderer::Counts Renderer::LastFrame() const { return batch_->last; }

// ---------------------------------------------------------------------------------------------------------------------
// Textures

const Renderer::Held* Renderer::Find(TextureId texture) const {
  if (texture.slot >= book_->held.size()) return nullptr;
  const Held& held = book_->held[texture.slot];
  return held.used && held.generation == texture.generation ? &held : nullptr;
}

TextureId Renderer::Keep(const Held& held) {
  auto free = std::ranges::find(book_->held, false, &Held::used);
  if (free == book_->held.end()) free = book_->held.insert(free, Held{});
  uint32_t generation = free->generation;
  *free = held;
  free->generation = generation;
  free->used = true;
  return {uint32_t(free - book_->held.begin()), generation};
}

Texture Renderer::Place(int width, int height) {
  Held held;
  held.width = width;
  held.height = height;
  const Gap gap(width, height);
  if (width > kPageSize || height > kPageSize) {
    held.pages = device_ ? device_->NewPages(width, height, 1) : Pages{0, width, height, 1};
    return {*this, Keep(held)};
  }
  std::optional<Shelves::Place> place;
  for (; !place; held.page++) {
    if (held.page == int(book_->pages.size())) {
      Flush();
      book_->AddPages(device_.get());
    }
    place = book_->pages[held.page].shelves.Add(width + 2 * gap.x, height + 2 * gap.y);
  }
  Book::Page& page = book_->pages[--held.page];
  page.users++;
  held.layer = page.layer;
  held.x = place->x + gap.x;
  held.y = place->y + gap.y;
  return {*this, Keep(held)};
}

Texture Renderer::NewTexture(const Image& image) {
  Texture texture = Place(image.width, image.height);
  if (device_ && image) Upload(*Find(texture.Id()), Premultiplied(Framed(image)));
  return texture;
}

void Renderer::Upload(const Held& held, const Image& framed) {
  const Gap gap(held.width, held.height);
  device_->Upload(book_->PagesOf(held), held.layer, held.x - gap.x, held.y - gap.y, framed);
}

Texture Renderer::NewTexture(int width, int height, std::function<Image()> make) {
  Texture texture = Place(width, height);
  if (!device_) return texture;
  book_->held[texture.Id().slot].isAwaited = true;
  book_->awaited.push_back({.texture = texture.Id(), .make = [width, height, make = std::move(make)] {
                              const Image image = make();
                              const bool isSound = image.width == width && image.height == height;
                              return Premultiplied(Framed(isSound ? image : Image(width, height)));
                            }});
  return texture;
}

bool Renderer::HasAllPictures() const { return waitsForPictures || book_->awaited.empty(); }

// Some are made at a time, for each takes much memory. One a frame goes to the graphics card, which takes some
// milliseconds for a large one.
void Renderer::TakePictures() {
  constexpr size_t kAtATime = 3;
  std::vector<Book::Awaited>& awaited = book_->awaited;
  for (size_t i = 0; i < std::min(kAtATime, awaited.size()); i++) awaited[i].Begin();
  const auto made = std::ranges::find_if(awaited, &Book::Awaited::IsThere);
  if (made == awaited.end()) return;
  const Image picture = made->picture.get();
  if (Find(made->texture)) {
    Held& held = book_->held[made->texture.slot];
    held.isAwaited = false;
    Upload(held, picture);
  }
  awaited.erase(made);
}

// Null also where there is nothing to see yet.
const Renderer::Held* Renderer::FindToDraw(TextureId texture) {
  const Held* held = Find(texture);
  if (!held || !held->isAwaited) return held;
  if (!waitsForPictures) return nullptr;
  const auto own = std::ranges::find(book_->awaited, texture, &Book::Awaited::texture);
  own->Begin();
  const Image picture = own->picture.get();
  book_->awaited.erase(own);
  book_->held[texture.slot].isAwaited = false;
  Upload(*held, picture);
  return held;
}

Texture Renderer::NewTexture(int width, int height) {
  return device_ ? NewTexture(Image(width, height)) : Place(width, height);
}

void Renderer::Update(TextureId texture, int x, int y, const Image& image) {
  const Held* held = Find(texture);
  if (!held || !device_ || !image || x < 0 || y < 0 || x + image.width > held->width || y + image.height > held->height)
    return;
  Flush();
  device_->Upload(book_->PagesOf(*held), held->layer, held->x + x, held->y + y, Premultiplied(image));
}

Texture Renderer::NewRenderTexture(int width, int height) {
  Held held;
  held.width = width;
  held.height = height;
  held.pages = {0, width, height, 1};
  if (device_) held.pages = device_->NewPages(width, height, 1);
  return {*this, Keep(held)};
}

Vec2f Renderer::TextureSize(TextureId texture) const {
  const Held* held = Find(texture);
  return held ? Vec2f{float(held->width), float(held->height)} : Vec2f{};
}

Image Renderer::Read(TextureId renderTexture) {
  const Held* held = Find(renderTexture);
  if (!held || !held->pages.width || !device_) return {};
  Flush();
  return device_->Read(held->pages);
}

Sprite Renderer::Whole(TextureId texture) const {
  Vec2f size = TextureSize(texture);
  return {.name = "", .texture = texture, .pixels = {0, 0, size.x, size.y}};
}

void Renderer::Release(TextureId texture) {
  Held* held = const_cast<Held*>(Find(texture));
  if (!held) return;
  Flush();
  if (held->pages.width) {
    if (device_) device_->DeletePages(held->pages);
  } else if (Book::Page& page = book_->pages[held->page]; --page.users == 0) {
    page = {.array = page.array, .layer = page.layer};
  }
  held->used = false;
  held->generation++;
  // One that is being made already isn't waited for.
  std::erase_if(book_->awaited,
                [texture](const auto& each) { return each.texture == texture && !each.picture.valid(); });
}

// ---------------------------------------------------------------------------------------------------------------------
// Passes and their state

void Renderer::Begin(const Pass& pass) {
  const Held* held = Find(pass.target ? pass.target : screen_.Id());
  if (!held || !held->pages.width) held = Find(screen_.Id());
  batch_->targetSize = {float(held->width), float(held->height)};
  batch_->state = {};  // materials are handed over anew in each pass, with its time
  view_ = {};
  clip_ = {};
  if (!device_) return;
  device_->SetTarget(held->pages);
  if (pass.clear) device_->Clear(*pass.clear);
}

void Renderer::End() { Flush(); }

Vec2f Renderer::TargetSize() const { return batch_->targetSize; }

void Renderer::SetClip(std::optional<Rect> pixels) { clip_ = pixels; }

// ---------------------------------------------------------------------------------------------------------------------
// Quads

void Renderer::UseMaterial(const Held& texture, const Material* material, const Rect& pixels) {
  BatchState& state = batch_->state;
  const Pages& pages = book_->PagesOf(texture);
  bool plain = !material || material->IsPlain();
  Shader shader = plain ? Shader::Sprite : material->GetShader();
  uint64_t values = plain ? 0 : material->Version();
  Rect region{0, 0, 1, 1};
  bool limits = shader == Shader::Body ? material->Margin() > 0 : SourceOf(shader).limits;
  if (limits) {
    region = {(float(texture.x) + pixels.x) / float(pages.width), (float(texture.y) + pixels.y) / float(pages.height),
              pixels.width / float(pages.width), pixels.height / float(pages.height)};
  }
  if (state.pages.texture == pages.texture && state.pages.width == pages.width && state.shader == shader &&
      state.values == values && state.region == region)
    return;
  Flush();
  state = {pages, shader, values, region, state.scissor};
  if (plain || !device_) return;
  device_->SetMaterial(*material, time_);
  if (const char* name = SourceOf(shader).texture; *name) {
    const Held* second = FindToDraw(material->GetTexture(name));
    if (!second) second = Find(book_->white.Id());
    const Pages& where = book_->PagesOf(*second);
    device_->SetSecond(where,
                       {float(second->x) / float(where.width), float(second->y) / float(where.height),
                        float(second->width) / float(where.width), float(second->height) / float(where.height)},
                       second->layer);
  }
}

bool Renderer::IsUpright(const std::array<Point, 4>& corners) {
  const auto& [a, b, c, d] = corners;
  return a.position.y == b.position.y && b.position.x == c.position.x && c.position.y == d.position.y &&
         d.position.x == a.position.x;
}

// The part of an upright quad within the limits: each corner moves there and gets what the quad has at that place.
std::array<Renderer::Point, 4> Renderer::Cut(const std::array<Point, 4>& corners, const Rect& limits) {
  const Vec2f start = corners[0].position, size = corners[2].position - start;
  std::array<Point, 4> part = corners;
  for (Point& point : part) {
    point.position = {std::clamp(point.position.x, limits.x, limits.Max().x),
                      std::clamp(point.position.y, limits.y, limits.Max().y)};
    const Vec2f far = point.position - start;
    const float s = size.x != 0 ? far.x / size.x : 0, t = size.y != 0 ? far.y / size.y : 0;
    const auto mix = [&](auto member) {
      return Mix(Mix(corners[0].*member, corners[1].*member, s), Mix(corners[3].*member, corners[2].*member, s), t);
    };
    point.pixel = mix(&Point::pixel);
    point.cell = mix(&Point::cell);
    point.color = mix(&Point::color);
  }
  return part;
}

void Renderer::Add(std::array<Point, 4> corners) {
  Vec2f min = corners[0].position, max = min;
  for (const Point& p : corners) {
    min = {std::min(min.x, p.position.x), std::min(min.y, p.position.y)};
    max = {std::max(max.x, p.position.x), std::max(max.y, p.position.y)};
  }
  Rect limits{0, 0, batch_->targetSize.x, batch_->targetSize.y};
  if (clip_) limits = limits.Intersection(*clip_);
  if (max.x <= limits.x || max.y <= limits.y || min.x >= limits.Max().x || min.y >= limits.Max().y) return;

  // An upright quad is cut here, which leaves the batch whole; others need the graphics card to cut them.
  std::optional<Rect> scissor;
  bool inside = min.x >= limits.x && min.y >= limits.y && max.x <= limits.Max().x && max.y <= limits.Max().y;
  if (clip_ && !inside) {
    if (IsUpright(corners)) {
      if (min.x >= max.x || min.y >= max.y) return;  // a line has no inside to cut
      corners = Cut(corners, limits);
    } else {
      scissor = clip_;
    }
  }
  if (scissor != batch_->state.scissor) {
    Flush();
    batch_->state.scissor = scissor;
  }
  if (batch_->vertices.size() == size_t(GlDevice::kMaxQuads) * 4) Flush();
  batch_->counts.quads++;
  for (const Point& p : corners) {
    // Also of what is no number, as in a picture without size.
    auto part = [](float f) { return uint16_t((f > 0 ? std::min(f, 1.0f) : 0) * 65535 + 0.5f); };
    batch_->vertices.push_back(
        {p.position, p.pixel, Premultiplied(p.color, batch_->add), {part(p.cell.x), part(p.cell.y)}, batch_->layer});
  }
}

void Renderer::Flush() {
  if (batch_->vertices.empty()) return;
  batch_->counts.drawCalls++;
  if (device_) device_->Draw(batch_->state, batch_->vertices);
  batch_->vertices.clear();
}

namespace {
// Large rooms are mostly out of sight, tile by tile.
bool IsBeside(Vec2f targetSize, const Placement& placed, const Rect& area) {
  const Vec2f middle = placed * area.Center();
  const float x = (std::abs(placed.right.x) * area.width + std::abs(placed.up.x) * area.height) / 2;
  const float y = (std::abs(placed.right.y) * area.width + std::abs(placed.up.y) * area.height) / 2;
  return middle.x + x <= 0 || middle.y + y <= 0 || middle.x - x >= targetSize.x || middle.y - y >= targetSize.y;
}
}  // namespace

void Renderer::Draw(const Sprite& sprite, const Placement& place, const Rect& area, const Look& look) {
  const Held* held = FindToDraw(sprite.texture);
  if (!held || area.width <= 0 || area.height <= 0 || look.color.a <= 0) return;
  Batch& batch = *batch_;
  const Placement toTarget = view_ * place;
  if (!look.material && IsBeside(batch.targetSize, toTarget, area)) return;
  UseMaterial(*held, look.material, sprite.pixels);
  batch.add = look.add;
  batch.layer = float(held->layer);

  bool tile = look.fill == Fill::Tile;
  const Rect& pixels = sprite.pixels;
  if (tile || sprite.HasEdges()) {
    Divide(batch.across, area.width, pixels.width, sprite.left, sprite.right, sprite.pixelsPerUnit, tile);
    Divide(batch.up, area.height, pixels.height, sprite.bottom, sprite.top, sprite.pixelsPerUnit, tile);
  } else {
    float margin = look.material ? look.material->Margin() : 0;
    float x = margin * area.width / pixels.width, y = margin * area.height / pixels.height;
    batch.across.assign(1, {-x, area.width + x, -margin, pixels.width + margin});
    batch.up.assign(1, {-y, area.height + y, -margin, pixels.height + margin});
  }

  const Pages& pages = batch.state.pages;
  Vec2f corner{float(held->x) + pixels.x, float(held->y) + pixels.y + pixels.height};
  auto point = [&](float x, float y, float pixelX, float pixelY) {
    return Point{toTarget * Vec2f{area.x + x, area.y + y},
                 {(corner.x + pixelX) / float(pages.width), (corner.y - pixelY) / float(pages.height)},
                 {x / area.width, y / area.height},
                 look.color};
  };
  for (const Span& y : batch.up)
    for (const Span& x : batch.across)
      Add({point(x.from, y.from, x.low, y.low), point(x.to, y.from, x.high, y.low), point(x.to, y.to, x.high, y.high),
           point(x.from, y.to, x.low, y.high)});
}

void Renderer::DrawRect(const Placement& place, const Rect& area, const Color& color, const Material* material) {
  Sprite white = Whole(book_->white.Id());
  white.pixels = white.pixels.Grown(-1);
  Draw(white, place, area, {.color = color, .material = material});
}

void Renderer::Draw(std::span<const Quad> quads, TextureId texture, const Material* material) {
  const Held* held = FindToDraw(texture);
  if (!held) return;
  Batch& batch = *batch_;
  batch.add = false;
  for (const Quad& quad : quads) {
    const Corner &low = quad[0], &high = quad[2];
    UseMaterial(*held, material, Rect::Between({low.pixel.x, high.pixel.y}, {high.pixel.x, low.pixel.y}));
    batch.layer = float(held->layer);
    const Pages& pages = batch.state.pages;
    std::array<Point, 4> points;
    for (int i = 0; i < 4; i++) {
      Vec2f pixel{(float(held->x) + quad[i].pixel.x) / float(pages.width),
                  (float(held->y) + quad[i].pixel.y) / float(pages.height)};
      points[i] = {
          view_ * quad[i].position, pixel, {i == 1 || i == 2 ? 1.0f : 0.0f, i >= 2 ? 1.0f : 0.0f}, quad[i].color};
    }
    Add(points);
  }
}
