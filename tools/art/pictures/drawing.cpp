/*
 * Turns written descriptions of sprites into images. ArtBook::Read sorts lines into colours,
 * parts, sheets and folders, and adds them to what earlier calls left in the book. SpritesOf then
 * hands out the sprites of a sheet, with rows such as "Frame01..06" written out one by one. Draw
 * takes one of them, gathers its settings and lets a Painter walk through its lines: shapes go to
 * the canvas, while "use" lines descend into a part with their own placement and colours. A line
 * that makes no sense throws an ArtError through Fail, with the place where it stands.
 */
#include "drawing.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <optional>

#include "canvas.h"
#include "letters.h"

namespace {

constexpr float kPi = 3.14159265f;

// "#rrggbb", "#rrggbbaa", or a name; each "+" behind it makes it lighter, each "-" darker.
std::optional<Color> FindColor(const std::map<std::string, Color>& colors, std::string word) {
  // The signs add up, so "gold++" goes 0.32 of the way to the light and "gold+-" stays as it is.
  float shade = 0;
  while (!word.empty() && (word.back() == '+' || word.back() == '-')) {
    shade += word.back() == '+' ? 0.16f : -0.16f;
    word.pop_back();
  }
  Color color;
  if (word.starts_with('#') && (word.size() == 7 || word.size() == 9)) {
    uint32_t value = 0;
    std::from_chars(word.data() + 1, word.data() + word.size(), value, 16);
    // The eight-digit form holds its alpha in the lowest byte: "#ff000080" splits into the colour
    // ff0000 and an alpha of 128 / 255, about 0.5.
    color = word.size() == 7 ? Color::Hex(value) : Color::Hex(value >> 8, float(value & 255) / 255);
  } else if (auto found = colors.find(word); found != colors.end()) {
    color = found->second;
  } else {
    return {};
  }
  // Shades lean towards warm light and cool shadow.
  Color end = shade > 0 ? Color{1, 0.98f, 0.9f, color.a} : Color{0.1f, 0.06f, 0.22f, color.a};
  // From the seventh equal sign on the sum is above 1 (7 * 0.16 = 1.12), and the cap keeps the mix
  // from running past its end colour.
  return Mix(color, end, std::min(1.0f, std::abs(shade)));
}

// Endings of the sheets of each language: simplified and traditional Chinese, English, Korean.
constexpr const char* kLanguages[] = {"", "_tw", "_en", "_kr"};

// What holds for a sprite as a whole.
struct Settings {
  float width = 128, height = 128, unit = 1, scale = 1;
  Vec2f pivot{0.5f, 0.5f};
  float left = 0, bottom = 0, right = 0, top = 0;
  float light = 3, edge = 0, corners = 0;
  Outline outline;
};

// Goes through the lines in order, so that a later one replaces what an earlier one set: the
// sheet's line comes first and the sprite's own overrides it word by word. There must be at least
// one line, because the range check at the end reports the last.
Settings ReadSettings(const ArtBook& book, const std::vector<ArtLine>& lines) {
  Settings s;
  for (const ArtLine& line : lines) {
    // Starts at the third word, behind the kind and the name.
    Reader reader(line, 2);
    while (!reader.Done()) {
      std::string word = reader.Word();
      if (word == "size") {
        s.width = reader.Next();
        s.height = reader.NextOr(s.width);
      } else if (word == "unit") {
        s.unit = reader.Next();
      } else if (word == "scale") {
        s.scale = reader.Next();
      } else if (word == "pivot") {
        s.pivot.x = reader.Next();
        s.pivot.y = reader.Next();
      } else if (word == "edges") {
        s.left = reader.Next();
        // Missing numbers follow those given: "edges 10" sets all four to 10, and "edges 10 20"
        // makes left and right 10, bottom and top 20.
        s.bottom = reader.NextOr(s.left);
        s.right = reader.NextOr(s.left);
        s.top = reader.NextOr(s.bottom);
      } else if (word == "light") {
        s.light = reader.Next();
      } else if (word == "edge") {
        s.edge = reader.Next();
      } else if (word == "corners") {
        s.corners = reader.Next();
      } else if (word == "shadow") {
        s.outline.shadow = reader.Next();
      } else if (word == "outline") {
        s.outline.width = reader.Next();
        // A width of 0 is followed by no colour, so "outline 0" on a sprite is enough to drop the
        // outline of its sheet.
        if (s.outline.width > 0) {
          std::optional<Color> color = FindColor(book.colors, reader.Word());
          if (!color) Fail(line, "the outline has no known colour");
          s.outline.color = *color;
        }
      } else {
        Fail(line, "\"" + word + "\" is no setting");
      }
    }
  }
  if (s.width < 1 || s.height < 1 || s.width > 2000 || s.height > 2000) Fail(lines.back(), "the size is out of range");
  return s;
}

// Points on an ellipse, from angle 0 on. The last one stops a step short of the first, as the
// outline closes by itself.
std::vector<Vec2f> Ring(Vec2f center, Vec2f radius, int points) {
  std::vector<Vec2f> ring;
  for (int i = 0; i < points; i++) {
    float angle = 2 * kPi * float(i) / float(points);
    ring.push_back(center + Vec2f{std::cos(angle), std::sin(angle)} * radius);
  }
  return ring;
}

// Rounds the way through the points.
std::vector<Vec2f> Smoothed(const std::vector<Vec2f>& points, bool open) {
  std::vector<Vec2f> result;
  int count = int(points.size()), pieces = open ? count - 1 : count;
  // The curve needs a neighbour on both sides of a piece. An open way repeats its end points for
  // that, a closed one wraps around; adding the count keeps the index -1 from becoming negative.
  auto at = [&](int i) { return points[open ? std::clamp(i, 0, count - 1) : (i + count) % count]; };
  for (int i = 0; i < pieces; i++)
    for (int step = 0; step < 8; step++) {
      float t = float(step) / 8;
      Vec2f a = at(i - 1), b = at(i), c = at(i + 1), d = at(i + 2);
      result.push_back(
          (b * 2 + (c - a) * t + (a * 2 - b * 5 + c * 4 - d) * (t * t) + (b * 3 - a - c * 3 + d) * (t * t * t)) * 0.5f);
    }
  // The steps stop at 7/8 of the last piece, so the end point of an open way has to be added.
  if (open) result.push_back(points.back());
  return result;
}

// Draws the lines of one sprite onto one canvas. It keeps references to the book, the settings and
// the text, so these must outlive it.
class Painter {
 public:
  Painter(const ArtBook& book, const Settings& settings, const std::string& text)
      : book_(book), settings_(settings), text_(text), canvas_(int(settings.width), int(settings.height)) {}

  // Run and Use call each other: a "use" line runs the lines of its part, one level deeper. The
  // depth is counted because a part that reaches itself again would otherwise never end; 20 levels
  // are allowed, with the sprite's own lines as the first.
  void Run(const std::vector<ArtLine>& lines, const Placement& place, const std::map<std::string, Color>& colors) {
    if (++depth_ > 20) Fail(lines[0], "this part uses itself");
    canvas_.BeginPart();
    for (const ArtLine& line : lines) line.words[0] == "use" ? Use(line, place, colors) : Add(line, place, colors);
    canvas_.EndPart();
    depth_--;
  }

  ArtCanvas& Result() { return canvas_; }

 private:
  void Use(const ArtLine& line, const Placement& place, const std::map<std::string, Color>& colors) {
    Reader reader(line);
    std::string name = reader.Word();
    // With the text "7", "digit$" uses the part "digit7", so one description can choose another
    // part for each sprite of a row.
    if (name.ends_with('$')) name.replace(name.size() - 1, 1, text_);
    auto part = book_.parts.find(name);
    if (part == book_.parts.end()) Fail(line, "there is no such part");
    // Three layers, the later over the earlier: the user's colours, the defaults on the head of
    // the part, and what this line sets. New values are looked up in the user's table and not in
    // the growing one, so "a=b b=a" swaps two colours.
    std::map<std::string, Color> own = colors;
    for (const std::string& word : part->second.head.words) SetColor(part->second.head, word, colors, own);
    Vec2f at, size{1, 1};
    float turn = 0;
    bool mirror = false;
    int around = 1;
    while (!reader.Done()) {
      std::string word = reader.Word();
      if (SetColor(line, word, colors, own)) continue;
      if (word == "at") {
        at.x = reader.Next();
        at.y = reader.Next();
      } else if (word == "size") {
        size.x = reader.Next();
        // With one number the height is its absolute value: "size -1" flips the part sideways and
        // does not turn it upside down.
        size.y = reader.NextOr(std::abs(size.x));
      } else if (word == "turn") {
        turn = reader.Next();
      } else if (word == "mirror") {
        mirror = true;
      } else if (word == "around") {
        around = int(reader.Next());
      } else {
        Fail(line, "\"" + word + "\" is not understood here");
      }
    }
    // Copies stand at equal angles around the origin of the user, so "around 4" draws at 0, 90,
    // 180 and 270 degrees.
    for (int i = 0; i < around; i++) {
      Placement copy = place * Placement::At({}, 360.0f * float(i) / float(around));
      Run(part->second.lines, copy * Placement::At(at, turn, size), own);
      // The flip stands left of the part's own placement and so acts after it: a part at x = 10
      // gets its twin at x = -10, not a flipped copy on the same spot.
      if (mirror) Run(part->second.lines, copy * Placement::At({}, 0, {-1, 1}) * Placement::At(at, turn, size), own);
    }
  }

  // "blade=gold+"; false where the word is nothing like that.
  static bool SetColor(const ArtLine& line, const std::string& word, const std::map<std::string, Color>& known,
                       std::map<std::string, Color>& colors) {
    size_t equals = word.find('=');
    if (equals == word.npos) return false;
    std::optional<Color> color = FindColor(known, word.substr(equals + 1));
    if (!color) Fail(line, "\"" + word + "\" names no known colour");
    colors[word.substr(0, equals)] = *color;
    return true;
  }

  // The shape that the line's first words describe.
  Shape ReadShape(const ArtLine& line, Reader& reader, bool& smooth) {
    const std::string& kind = line.words[0];
    Shape shape;
    if (kind == "text") {
      float x = reader.Next(), y = reader.Next(), size = reader.Next();
      std::string text = reader.Word();
      // Only a word that is just "$" is replaced; within a longer text the sign stays.
      shape.outlines = LetterOutlines(text == "$" ? text_ : text, {x, y}, size);
      return shape;
    }
    // Takes the numbers up to the first other word, where the options begin that Add reads with
    // the same reader.
    std::vector<float> n = reader.Numbers();
    auto need = [&](size_t count) {
      if (n.size() != count) Fail(line, kind + " takes " + std::to_string(count) + " numbers");
    };
    if (kind == "circle") {
      need(3);
      // A circle is a single point with a radius around it.
      shape.outlines = {{{n[0], n[1]}}};
      shape.radius = n[2];
    } else if (kind == "oval") {
      need(4);
      shape.outlines = {Ring({n[0], n[1]}, {n[2], n[3]}, 48)};
    } else if (kind == "box") {
      need(4);
      // The third and fourth numbers are the full width and height: "box 0 0 10 4" reaches from -5
      // to 5 and from -2 to 2.
      float x = n[2] / 2, y = n[3] / 2;
      shape.outlines = {{{n[0] - x, n[1] - y}, {n[0] + x, n[1] - y}, {n[0] + x, n[1] + y}, {n[0] - x, n[1] + y}}};
    } else if (kind == "star") {
      need(5);  // x, y, outer and inner radius, points
      std::vector<Vec2f> points;
      // Corners take the outer and the inner radius in turn, beginning with an outer one at 90
      // degrees. Five points make ten corners, 36 degrees apart.
      for (int i = 0; i < int(n[4]) * 2; i++) {
        float angle = kPi / 2 + kPi * float(i) / n[4], radius = i % 2 ? n[3] : n[2];
        points.push_back({n[0] + radius * std::cos(angle), n[1] + radius * std::sin(angle)});
      }
      shape.outlines = {points};
    } else if (kind == "arc") {
      need(5);  // x, y, radius, from, to
      shape.open = true;
      std::vector<Vec2f> points;
      // 33 points for 32 steps, since an open arc needs both its ends. The angles are in degrees.
      for (int i = 0; i <= 32; i++) {
        float angle = Mix(n[3], n[4], float(i) / 32) * kPi / 180;
        points.push_back({n[0] + n[2] * std::cos(angle), n[1] + n[2] * std::sin(angle)});
      }
      shape.outlines = {points};
    } else if (kind == "shape" || kind == "line") {
      if (n.size() < 4 || n.size() % 2) Fail(line, kind + " takes pairs of numbers");
      shape.open = kind == "line";
      shape.outlines = {{}};
      for (size_t i = 0; i < n.size(); i += 2) shape.outlines[0].push_back({n[i], n[i + 1]});
      smooth = true;
    } else {
      Fail(line, "there is no shape \"" + kind + "\"");
    }
    return shape;
  }

  // Reads a shape and its options, then pastes it once or several times. Options that change the
  // points, "fit" and "smooth", take effect where they stand in the line, so their order matters;
  // rounding, colours and turning wait until the whole line is read.
  void Add(const ArtLine& line, const Placement& place, const std::map<std::string, Color>& colors) {
    Reader reader(line);
    bool maySmooth = false;
    Shape shape = ReadShape(line, reader, maySmooth);
    // The square root of the area's growth, as one factor for lengths that are not points, such as
    // radius and softness. A placement that stretches 4 by 1 counts as 2.
    float scale = std::sqrt(std::abs(place.right.x * place.up.y - place.right.y * place.up.x));

    Paint paint;
    paint.light = settings_.light;
    paint.edge = settings_.edge;
    std::optional<Color> top, bottom;
    float round = 0, turn = 0, alpha = 1;
    bool mirror = false, flat = false;
    int around = 1;
    while (!reader.Done()) {
      std::string word = reader.Word();
      if (word == "to") {
        bottom = FindColor(colors, reader.Word());
        if (!bottom) Fail(line, "the colour after \"to\" is not known");
      } else if (word == "round") {
        round = reader.Next();
      } else if (word == "turn") {
        turn = reader.Next();
      } else if (word == "width") {
        shape.radius = reader.Next() / 2;
      } else if (word == "fit") {
        Rect bounds = shape.Bounds();
        // Shrinks about the middle and never enlarges: with "fit 60", a shape 80 wide is
        // multiplied by 0.75 and one 50 wide stays.
        float squeeze = std::min(1.0f, reader.Next() / bounds.width);
        for (std::vector<Vec2f>& outline : shape.outlines)
          for (Vec2f& p : outline) p = bounds.Center() + (p - bounds.Center()) * squeeze;
      } else if (word == "hollow") {
        shape.hollow = reader.Next() * scale;
      } else if (word == "alpha") {
        alpha = reader.Next();
      } else if (word == "soft") {
        paint.soft = reader.Next() * scale;
      } else if (word == "edge") {
        paint.edge = reader.Next();
      } else if (word == "light") {
        paint.light = reader.Next();
      } else if (word == "around") {
        around = int(reader.Next());
      } else if (word == "flat") {
        flat = true;
      } else if (word == "smooth" && maySmooth) {
        shape.outlines[0] = Smoothed(shape.outlines[0], shape.open);
      } else if (word == "inside") {
        paint.inside = true;
      } else if (word == "free") {
        paint.free = true;
      } else if (word == "mirror") {
        mirror = true;
      } else if (std::optional<Color> color = FindColor(colors, word)) {
        top = color;
      } else {
        Fail(line, "\"" + word + "\" is not understood here");
      }
    }
    if (!top) Fail(line, "the shape has no colour");
    // Soft shapes are treated as flat too. This comes after the loop because it clears light and
    // edge even where the line sets them.
    SetColors(paint, *top, bottom, flat || paint.soft > 0, alpha);
    paint.light *= settings_.scale;
    // Rounding works in the shape's own units, so it must come before the radius is multiplied by
    // the scale.
    if (round > 0) Round(shape, round);
    shape.radius *= scale;
    Vec2f middle = shape.outlines.empty() ? Vec2f{} : shape.Bounds().Center();
    // Read from the right: the middle goes to the origin, the shape turns there and goes back.
    // Without this "turn" would swing it around the origin of the part.
    Placement own = Placement::At(middle, turn) * Placement::At(-middle);
    for (int i = 0; i < around; i++) {
      Placement copy = place * Placement::At({}, 360.0f * float(i) / float(around));
      Paste(shape, copy * own, paint);
      if (mirror) Paste(shape, copy * Placement::At({}, 0, {-1, 1}) * own, paint);
    }
  }

  // Without a second colour the shape is a little warmer at its top and cooler at its bottom, unless it is flat.
  static void SetColors(Paint& paint, const Color& top, const std::optional<Color>& bottom, bool flat, float alpha) {
    paint.top = bottom || flat ? top : Mix(top, {1, 0.98f, 0.9f, top.a}, 0.1f);
    paint.bottom = bottom ? *bottom : flat ? top : Mix(top, {0.1f, 0.06f, 0.22f, top.a}, 0.12f);
    paint.top.a *= alpha;
    paint.bottom.a *= alpha;
    paint.edgeColor = Mix(top, {0.1f, 0.05f, 0.2f, 1}, 0.62f).WithAlpha(alpha);
    if (flat) paint.light = paint.edge = 0;
  }

  // Takes the corners in and grows the shape back by as much.
  static void Round(Shape& shape, float radius) {
    Vec2f middle = shape.Bounds().Center(), size = shape.Bounds().Size();
    // Just under half the shorter side, so that the factors below stay above zero. A box of 100 by
    // 40 with radius 10 shrinks to 80 by 20, and the radius on each side brings back 100 by 40.
    radius = std::min(radius, 0.499f * std::min(size.x, size.y));
    for (Vec2f& p : shape.outlines[0])
      p = middle + (p - middle) * Vec2f{1 - 2 * radius / size.x, 1 - 2 * radius / size.y};
    shape.radius += radius;
  }

  // Takes the shape by value, since it moves the points and Add pastes the same shape again for
  // further copies.
  void Paste(Shape shape, const Placement& place, const Paint& paint) {
    for (std::vector<Vec2f>& outline : shape.outlines)
      for (Vec2f& p : outline) p = place * p;
    canvas_.Add(shape, paint);
  }

  const ArtBook& book_;
  const Settings& settings_;
  const std::string& text_;
  ArtCanvas canvas_;
  int depth_ = 0;
};

// A picture for a frame with round corners.
void TakeCornersOff(Image& image, float radius) {
  // From the middle of the image to the centres of the corner circles.
  const Vec2f half{float(image.width) / 2, float(image.height) / 2}, inner = half - Vec2f{radius, radius};
  for (int y = 0; y < image.height; y++)
    for (int x = 0; x < image.width; x++) {
      // The absolute value folds the four corners into one. The distance is taken from the centre
      // of the pixel and is zero inside the inner rectangle.
      const Vec2f beyond{std::max(0.f, std::abs(float(x) + 0.5f - half.x) - inner.x),
                         std::max(0.f, std::abs(float(y) + 0.5f - half.y) - inner.y)};
      // Fades over one pixel, with half cover right on the circle. Along a straight side the
      // outermost pixel centres lie at radius - 0.5, which gives exactly 1, so the sides keep
      // their alpha.
      const float cover = std::clamp(radius - beyond.Length() + 0.5f, 0.f, 1.f);
      image.At(x, y)[3] = uint8_t(float(image.At(x, y)[3]) * cover + 0.5f);
    }
}

}  // namespace

// Indented lines go to the block of the latest part or sprite. Sheet and block start anew with
// each call, so a file has to name its own sheet, while colours and parts are shared between
// files.
void ArtBook::Read(const std::string& file, std::string_view text) {
  std::vector<ArtLine>* block = nullptr;
  std::string sheet;
  std::optional<ArtLine> sheetSettings;
  for (const ArtLine& line : ReadLines(file, text)) {
    const std::string& kind = line.words[0];
    if (line.indented) {
      if (!block) Fail(line, "this belongs to no part or sprite");
      block->push_back(line);
      continue;
    }
    if (line.words.size() < 2) Fail(line, "a name is missing");
    const std::string& name = line.words[1];
    if (kind == "color") {
      // Looks among the colours read so far, so a colour may build on an earlier one, as in "color
      // steel iron+".
      std::optional<Color> color = line.words.size() == 3 ? FindColor(colors, line.words[2]) : std::nullopt;
      if (!color) Fail(line, "a colour is written \"color name #rrggbb\"");
      const auto [defined, isNew] = colorPlaces.try_emplace(name, line.place);
      if (!isNew) Fail(line, "the colour \"" + name + "\" is defined already, in " + defined->second);
      colors[name] = *color;
      block = nullptr;
    } else if (kind == "part") {
      if (parts.contains(name)) Fail(line, "there is a part \"" + name + "\" already, in " + parts[name].head.place);
      parts[name].head = line;
      block = &parts[name].lines;
    } else if (kind == "sheet") {
      sheet = name;
      sheetSettings = line;
      block = nullptr;
    } else if (kind == "sprite") {
      if (sheet.empty()) Fail(line, "a sprite needs a sheet above it");
      const auto known = std::ranges::find(sheets[sheet], name, &ArtSprite::name);
      if (known != sheets[sheet].end()) Fail(line, "the sheet has such a sprite, in " + known->settings.back().place);
      ArtSprite& sprite = sheets[sheet].emplace_back(ArtSprite{name, {*sheetSettings, line}, "", {}});
      block = &sprite.lines;
    } else if (kind == "folder") {
      if (line.words.size() != 3) Fail(line, "a folder is followed by a sheet");
      // The sheet may still be unread here; SpritesOf throws later if it does not exist.
      folders[name] = line.words[2];
      block = nullptr;
    } else if (kind == "words") {
      if (sheet.empty() || line.words.size() != 7) Fail(line, "words have a sheet above, a part and four languages");
      // A made-up "use" line stands in for a drawing. It carries the place of the "words" line, so
      // errors in the part's use point there.
      const ArtLine use{line.place, {"use", line.words[2]}};
      for (int i = 0; i < 4; i++)
        sheets[sheet + kLanguages[i]].push_back({name, {*sheetSettings}, line.words[3 + i], {use}});
      // Also needed because the new entries may move the sprites of the sheet in memory, and the
      // block may point into one of them.
      block = nullptr;
    } else {
      Fail(line, "\"" + kind + "\" is none of color, part, sheet, sprite, words and folder");
    }
  }
}

std::vector<ArtSprite> ArtBook::SpritesOf(const std::string& sheet) const {
  auto found = sheets.find(sheet);
  if (found == sheets.end()) throw ArtError{"There is no sheet " + sheet};
  std::vector<ArtSprite> sprites;
  for (const ArtSprite& sprite : found->second) {
    size_t dots = sprite.name.find("..");
    if (dots == sprite.name.npos) {
      sprites.push_back(sprite);
      continue;
    }
    // "Frame01..06": the digits before the dots count up to those behind them.
    auto digits = [&](size_t at, int step) {
      size_t end = at;
      while (end < sprite.name.size() && std::isdigit(static_cast<unsigned char>(sprite.name[end]))) end += step;
      return end;
    };
    size_t first = digits(dots - 1, -1) + 1, end = digits(dots + 2, 1);
    std::string from = sprite.name.substr(first, dots - first), to = sprite.name.substr(dots + 2, end - dots - 2);
    if (from.empty() || to.empty()) Fail(sprite.settings.back(), "a row of sprites is named like \"Frame01..06\"");
    for (int number = int(*ReadNumber(from)); number <= int(*ReadNumber(to)); number++) {
      std::string text = std::to_string(number);
      // Filled up to the length of the first number: "08..10" gives 08, 09 and 10. The text for
      // "$" stays without zeros, and what follows the digits in the name is kept.
      std::string padded = std::string(from.size() - std::min(from.size(), text.size()), '0') + text;
      sprites.push_back(sprite);
      sprites.back().name = sprite.name.substr(0, first) + padded + sprite.name.substr(end);
      sprites.back().text = text;
    }
  }
  return sprites;
}

// Works on its own copy of the colours and only reads the book, which matters because several
// sprites are drawn from one book at the same time.
Drawn Draw(const ArtBook& book, const ArtSprite& sprite) {
  Settings settings = ReadSettings(book, sprite.settings);
  Painter painter(book, settings, sprite.text);
  std::map<std::string, Color> colors = book.colors;
  // Gives a row a colour by its number: the sprite with the text "3" finds "rare3" under the name
  // "rank", if the book has it.
  if (auto rank = colors.find("rare" + sprite.text); rank != colors.end()) colors["rank"] = rank->second;
  painter.Run(sprite.lines, Placement::At({}, 0, {settings.scale, settings.scale}), colors);
  Drawn drawn{painter.Result().Finish(settings.outline), {}};
  // After Finish, so that the corners are cut from the outline and shadow as well.
  if (settings.corners > 0) TakeCornersOff(drawn.image, settings.corners);
  Sprite& result = drawn.sprite;
  result.name = sprite.name;
  result.pivot = settings.pivot;
  result.pixelsPerUnit = settings.unit;
  result.left = settings.left;
  result.bottom = settings.bottom;
  result.right = settings.right;
  result.top = settings.top;
  return drawn;
}
