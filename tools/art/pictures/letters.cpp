/*
 * Turns a line of text into outlines with FreeType. LetterOutlines looks for each letter in the
 * fonts in order, and FreeType walks through the glyph and calls the functions of Tracer, which
 * collect points and break curves into short lines. The letters are set side by side from x = 0
 * on, and only when the full width is known are they moved to the middle.
 */
#include "letters.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include "engine/draw/font.h"
#include "engine/draw/rich_text.h"

namespace {

constexpr int kSteps = 6;  // of a curve

// FreeType passes the tracer back as a bare pointer. The callbacks return 0, as another value
// would stop the walk. Move comes first in a contour, which is why the others can rely on a last
// outline.
struct Tracer {
  std::vector<std::vector<Vec2f>> outlines;
  Vec2f offset;
  float scale;

  Vec2f Point(const FT_Vector* v) const { return offset + Vec2f{float(v->x), float(v->y)} * scale; }
  static Tracer& Of(void* self) { return *static_cast<Tracer*>(self); }

  static int Move(const FT_Vector* to, void* self) {
    Of(self).outlines.push_back({Of(self).Point(to)});
    return 0;
  }
  static int Line(const FT_Vector* to, void* self) {
    Of(self).outlines.back().push_back(Of(self).Point(to));
    return 0;
  }
  static int Conic(const FT_Vector* control, const FT_Vector* to, void* self) {
    std::vector<Vec2f>& outline = Of(self).outlines.back();
    // Copies, because adding points may move the outline's memory. The loop starts at 1, as the
    // start of the curve is already there.
    Vec2f a = outline.back(), b = Of(self).Point(control), c = Of(self).Point(to);
    for (int i = 1; i <= kSteps; i++) {
      float t = float(i) / kSteps;
      outline.push_back(Mix(Mix(a, b, t), Mix(b, c, t), t));
    }
    return 0;
  }
  static int Cubic(const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* self) {
    std::vector<Vec2f>& outline = Of(self).outlines.back();
    Vec2f a = outline.back(), b = Of(self).Point(first), c = Of(self).Point(second), d = Of(self).Point(to);
    for (int i = 1; i <= kSteps; i++) {
      float t = float(i) / kSteps;
      Vec2f bc = Mix(b, c, t);
      outline.push_back(Mix(Mix(Mix(a, b, t), bc, t), Mix(bc, Mix(c, d, t), t), t));
    }
    return 0;
  }
};

}  // namespace

std::vector<std::vector<Vec2f>> LetterOutlines(std::string_view text, Vec2f middle, float size) {
  // Bold Latin letters, and Chinese and Korean ones from the font that has them.
  FT_Library library = nullptr;
  // A library for this call alone, so that drawings on several threads share no FreeType state.
  FT_Init_FreeType(&library);
  std::vector<FT_Face> faces;
  auto open = [&](const std::string& path) {
    FT_Face face = nullptr;
    // Zero means success; a font that is not installed is skipped.
    if (!FT_New_Face(library, path.c_str(), 0, &face)) faces.push_back(face);
  };
  open("/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf");
  for (const std::string& path : Fonts::DefaultPaths()) open(path);

  const FT_Outline_Funcs functions{Tracer::Move, Tracer::Line, Tracer::Conic, Tracer::Cubic, 0, 0};
  Tracer tracer;
  float x = 0;
  std::vector<TextLink> links;
  for (const Letter& letter : ReadRichText(text, {.rich = false}, links)) {
    for (FT_Face face : faces) {
      FT_UInt glyph = FT_Get_Char_Index(face, letter.character);
      // Glyph 0 means that the font lacks the letter, so the next one is tried. Unscaled loading
      // gives font units, hence the division by the units per em.
      if (!glyph || FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE)) continue;
      tracer.scale = size / float(face->units_per_EM);
      tracer.offset = {x, 0};
      FT_Outline_Decompose(&face->glyph->outline, &functions, &tracer);
      x += float(face->glyph->metrics.horiAdvance) * tracer.scale;
      break;
    }
  }
  FT_Done_FreeType(library);
  // Half the width, and half the height of a capital (0.73 / 2).
  Vec2f shift = middle - Vec2f{x / 2, size * 0.365f};
  for (std::vector<Vec2f>& outline : tracer.outlines)
    for (Vec2f& p : outline) p += shift;
  return tracer.outlines;
}
