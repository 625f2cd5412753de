#include "engine/draw/renderer.h"

#include <gtest/gtest.h>

#include "engine/draw/sprite_sheet.h"

namespace {

constexpr Color kRed = Color::Hex(0xff0000), kGreen = Color::Hex(0x00ff00), kBlue = Color::Hex(0x0000ff),
                kBlack = Color::Hex(0x000000), kWhite = Color::Hex(0xffffff);

Image Filled(int width, int height, const Color& color) {
  Image image(width, height);
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++)
      for (int i = 0; i < 4; i++) image.At(x, y)[i] = uint8_t(std::array{color.r, color.g, color.b, color.a}[i] * 255);
  return image;
}

class RendererTest : public testing::Test {
 protected:
  Renderer renderer{{.screen = Screen::Offscreen, .width = 64, .height = 48}};

  void SetUp() override { renderer.Begin({.clear = kBlack}); }

  // x and y from the lower left, as everything that is drawn.
  static uint32_t In(const Image& image, int x, int y) {
    const uint8_t* p = image.At(x, image.height - 1 - y);
    return uint32_t(p[0] << 16 | p[1] << 8 | p[2]);
  }
  uint32_t At(int x, int y) {
    renderer.End();
    return In(renderer.Screenshot(), x, y);
  }
};

TEST_F(RendererTest, PicturesStandUprightUnderTheCamera) {
  Image image = Filled(10, 10, kRed);
  for (int x = 0; x < 10; x++) std::copy_n(Filled(1, 1, kGreen).At(0, 0), 4, image.At(x, 0));  // a green roof
  Texture texture = renderer.NewTexture(image);
  Sprite sprite = renderer.Whole(texture.Id());
  sprite.pixelsPerUnit = 10;

  Camera camera{.position = {5, 5}, .halfHeight = 2.4f};  // ten pixels a unit
  renderer.SetView(camera.View(renderer.TargetSize()));
  renderer.Draw(sprite, Placement::At({5, 5}), sprite.Bounds());
  EXPECT_EQ(At(32, 24), 0xff0000u);
  EXPECT_EQ(At(32, 28), 0x00ff00u);
  EXPECT_EQ(At(32, 29), 0u);
  EXPECT_EQ(At(27, 19), 0xff0000u);
  EXPECT_EQ(At(26, 19), 0u);
  Vec2f world = camera.View(renderer.TargetSize()).Inverse() * Vec2f{32, 24};
  EXPECT_NEAR(world.x, 5, 0.001f);
  EXPECT_NEAR(world.y, 5, 0.001f);
}

TEST_F(RendererTest, MixesWithWhatLiesBelow) {
  renderer.DrawRect({}, {0, 0, 64, 48}, kBlue);
  renderer.DrawRect({}, {0, 0, 32, 48}, kRed.WithAlpha(0.5f));
  renderer.Draw(renderer.Whole(renderer.NewTexture(Filled(4, 4, kWhite)).Id()), {}, {0, 0, 9, 9});  // gone at once
  Texture white = renderer.NewTexture(Filled(4, 4, kWhite));
  renderer.Draw(renderer.Whole(white.Id()), {}, {40, 0, 10, 10}, {.color = kGreen, .add = true});
  EXPECT_EQ(At(45, 5), 0x00ffffu);
  EXPECT_EQ(At(60, 5), 0x0000ffu);
  EXPECT_NEAR(double(At(20, 20) >> 16), 128, 1);
}

TEST_F(RendererTest, EdgesKeepTheirWidth) {
  Image image = Filled(12, 12, kRed);
  for (int y = 4; y < 8; y++)
    for (int x = 4; x < 8; x++) std::copy_n(Filled(1, 1, kBlue).At(0, 0), 4, image.At(x, y));
  Texture texture = renderer.NewTexture(image);
  Sprite panel = renderer.Whole(texture.Id());
  panel.left = panel.right = panel.top = panel.bottom = 4;
  renderer.Draw(panel, {}, {2, 2, 60, 40});
  for (auto [x, y, color] : {std::tuple{3, 20, 0xff0000u},
                             {5, 20, 0xff0000u},
                             {20, 20, 0x0000ffu},
                             {44, 20, 0x0000ffu},
                             {59, 20, 0xff0000u},
                             {30, 3, 0xff0000u},
                             {30, 30, 0x0000ffu},
                             {30, 40, 0xff0000u}})
    EXPECT_EQ(At(x, y), color) << x << " " << y;
}

TEST_F(RendererTest, RepeatsAPicture) {
  Image image = Filled(8, 8, kRed);
  for (int y = 0; y < 8; y++)
    for (int x = 4; x < 8; x++) std::copy_n(Filled(1, 1, kBlue).At(0, 0), 4, image.At(x, y));
  Texture texture = renderer.NewTexture(image);
  renderer.Draw(renderer.Whole(texture.Id()), {}, {0, 0, 20, 8}, {.fill = Renderer::Fill::Tile});
  for (auto [x, color] :
       {std::pair{1, 0xff0000u}, {6, 0x0000ffu}, {9, 0xff0000u}, {14, 0x0000ffu}, {18, 0xff0000u}, {21, 0u}})
    EXPECT_EQ(At(x, 4), color) << x;
}

TEST_F(RendererTest, ClipsWhatStandsUprightWithinTheBatchAndCutsTheRest) {
  renderer.SetClip(Rect{10, 10, 20, 20});
  renderer.DrawRect({}, {0, 0, 64, 48}, kRed);
  renderer.SetClip({});
  renderer.DrawRect({}, {40, 0, 8, 8}, kRed);
  renderer.End();
  renderer.Present();
  EXPECT_EQ(renderer.LastFrame().drawCalls, 1);
  EXPECT_EQ(renderer.LastFrame().quads, 2);
  renderer.SetClip(Rect{10, 10, 20, 20});
  renderer.DrawRect(Placement::At({20, 20}, 45), {-40, -40, 80, 80}, kGreen);
  EXPECT_EQ(At(11, 11), 0x00ff00u);
  EXPECT_EQ(At(9, 20), 0u);
  EXPECT_EQ(At(30, 20), 0u);
  EXPECT_EQ(At(20, 31), 0u);
}

TEST_F(RendererTest, SpritesOfManyTexturesAreOneDrawCall) {
  std::vector<Texture> textures;
  for (int i = 0; i < 9; i++) textures.push_back(renderer.NewTexture(Filled(900, 700, i == 8 ? kGreen : kRed)));
  for (const Texture& texture : textures) renderer.Draw(renderer.Whole(texture.Id()), {}, {5, 5, 10, 10});
  EXPECT_EQ(At(8, 8), 0x00ff00u);
  renderer.Present();
  EXPECT_EQ(renderer.LastFrame().drawCalls, 1);
  EXPECT_EQ(renderer.LastFrame().quads, 9);

  TextureId gone = textures[0].Id();
  textures.clear();
  EXPECT_EQ(renderer.TextureSize(gone), Vec2f());
  Texture next = renderer.NewTexture(Filled(4, 4, kBlue));
  EXPECT_NE(next.Id(), gone);
}

TEST_F(RendererTest, DrawsIntoTextures) {
  renderer.End();
  Texture target = renderer.NewRenderTexture(20, 20);
  renderer.Begin({.target = target.Id(), .clear = Color{0, 0, 0, 0}});
  renderer.DrawRect({}, {0, 0, 20, 5}, kGreen);
  renderer.End();
  Image image = renderer.Read(target.Id());
  EXPECT_EQ(In(image, 10, 2), 0x00ff00u);
  EXPECT_EQ(image.At(10, 2)[3], 0);
  renderer.Begin({.clear = kBlue});
  renderer.Draw(renderer.Whole(target.Id()), {}, {0, 0, 40, 40});
  EXPECT_EQ(At(10, 4), 0x00ff00u);
  EXPECT_EQ(At(10, 30), 0x0000ffu);
}

TEST_F(RendererTest, FollowsItsSize) {
  renderer.End();
  renderer.Resize(100, 80);
  EXPECT_EQ(renderer.ScreenSize(), (Vec2f{100, 80}));
  renderer.SetResolution(0.5f);
  EXPECT_EQ(renderer.ScreenSize(), (Vec2f{50, 40}));
  EXPECT_EQ(renderer.FromWindow({100, 80}), (Vec2f{50, 0}));
  EXPECT_EQ(renderer.Screenshot().width, 50);
}

TEST_F(RendererTest, BodiesFlashDissolveAndHaveOutlines) {
  Image image(30, 30);
  for (int y = 10; y < 20; y++)
    for (int x = 10; x < 20; x++) std::copy_n(Filled(1, 1, kRed).At(0, 0), 4, image.At(x, y));
  Texture texture = renderer.NewTexture(image);
  Sprite body = renderer.Whole(texture.Id());
  auto draw = [&](const Material& material) {
    renderer.Begin({.clear = kBlack});
    renderer.Draw(body, {}, {10, 10, 30, 30}, {.material = &material});
    renderer.End();
  };
  Material material(Shader::Body);
  EXPECT_TRUE(material.IsPlain());
  material.Set("_AddColor", Color{1, 1, 1, 0});
  draw(material);
  EXPECT_EQ(At(25, 25), 0xffffffu);
  EXPECT_EQ(At(12, 12), 0u);

  material.Set("_AddColor", Color{0, 0, 0, 0});
  EXPECT_TRUE(material.IsPlain());
  material.Set("_OpenOutline", 1);
  material.Set("_StartColor", kGreen);
  material.Set("_StartSize", 3);
  draw(material);
  EXPECT_EQ(At(25, 25), 0xff0000u);
  EXPECT_EQ(At(18, 25), 0x00ff00u);
  EXPECT_EQ(At(15, 25), 0u);

  material.Set("_OpenOutline", 0);
  material.Set("_DisolveValue", 1);
  draw(material);
  EXPECT_EQ(At(25, 25), 0u);
}

TEST_F(RendererTest, BlinkingGoesByTheTime) {
  Material material(Shader::Body);
  material.Set("_OpenColorBlink", 1);
  material.Set("_BlinkColor", kRed);  // which leaves nothing of a blue body
  material.Set("_BlinkInterval", 2);
  material.Set("_BlinkMax", 1);
  for (auto [time, color] : {std::pair{0.0f, 0x0000ffu}, {1.0f, 0u}, {2.0f, 0x0000ffu}}) {
    renderer.SetTime(time);
    renderer.Begin({.clear = kBlack});
    renderer.DrawRect({}, {0, 0, 20, 20}, kWhite);
    renderer.DrawRect({}, {0, 0, 20, 20}, kBlue, &material);
    EXPECT_EQ(At(5, 5), color) << time;
  }
}

TEST_F(RendererTest, WarnsInASectorAroundTheAim) {
  Material sector(Shader::SectorWarning);
  sector.Set("_MinAngle", 45);  // a quarter to the right
  sector.Set("_MaxAngle", 135);
  sector.Set("_MaxDistance", 0.5f);
  sector.Set("_StartAlpha", 1);
  sector.Set("_EndAlpha", 1);
  sector.Set("_Color", kRed);
  renderer.DrawRect({}, {10, 0, 48, 48}, kWhite, &sector);
  for (auto [x, y, color] :
       {std::tuple{50, 24, 0xff0000u}, {44, 29, 0xff0000u}, {20, 24, 0u}, {34, 40, 0u}, {34, 6, 0u}, {56, 44, 0u}})
    EXPECT_EQ(At(x, y), color) << x << " " << y;
}

TEST_F(RendererTest, ShadowsHavePartsAndMasksAHole) {
  Material shadow(Shader::Shadow);
  shadow.Set("_shadowClips", {0, 0, 0.5f, 1, 0.75f, 0, 0.25f, 1});
  shadow.Set("_alphas", {1, 0.5f, 1, 1, 1, 1});
  renderer.DrawRect({}, {0, 0, 64, 20}, kWhite, &shadow);
  Material mask(Shader::GuideMask);
  mask.Set("_Alpha", 1);
  mask.Set("_CustomClipRect", {-1, -1, 1, 0});  // the lower half stays open
  renderer.DrawRect({}, {0, 30, 10, 10}, kGreen);
  renderer.DrawRect({}, {0, 0, 64, 48}, kWhite, &mask);
  EXPECT_EQ(At(10, 10), 0xffffffu);
  EXPECT_EQ(At(40, 10), 0u);
  EXPECT_NEAR(double(At(60, 10) & 255), 128, 1);
  EXPECT_EQ(At(5, 35), 0u);
}

TEST_F(RendererTest, EveryShaderDraws) {
  Texture texture = renderer.NewTexture(Filled(30, 30, kRed));
  for (int shader = 0; shader < int(Shader::kCount); shader++) {
    Material material{Shader(shader)};
    material.Set("_Size", 4);
    material.Set("_Alpha", 1);
    renderer.Begin({.clear = kWhite});
    renderer.Draw(renderer.Whole(texture.Id()), {}, {0, 0, 64, 48}, {.material = &material});
    // The two that show parts of the quad only show none yet.
    bool parts = Shader(shader) == Shader::Shadow || Shader(shader) == Shader::SectorWarning;
    EXPECT_EQ(At(30, 20) == 0xffffffu, parts) << shader;
  }
}

TEST_F(RendererTest, PicturesThatAreMadeBesideTheFramesAreSeenOnceTheyAreThere) {
  renderer.waitsForPictures = false;
  renderer.NewTexture(9, 9, [] { return Filled(9, 9, kBlue); });  // gone at once
  renderer.Present();
  Texture broken = renderer.NewTexture(9, 9, [] { return Image(); });
  Texture texture = renderer.NewTexture(9, 9, [] { return Filled(9, 9, kGreen); });
  const Rect area{0, 0, 9, 9};
  renderer.Draw(renderer.Whole(texture.Id()), {}, area);
  EXPECT_EQ(At(4, 4), 0u);
  while (!renderer.HasAllPictures()) renderer.Present();
  renderer.Begin({});
  renderer.Draw(renderer.Whole(texture.Id()), {}, area);
  renderer.Draw(renderer.Whole(broken.Id()), {}, area);
  EXPECT_EQ(At(4, 4), 0x00ff00u);
}

TEST_F(RendererTest, PicturesThatNobodyDrewLeaveWithTheirTexture) {
  renderer.NewTexture(9, 9, [] { return Filled(9, 9, kBlue); });
  renderer.waitsForPictures = false;
  EXPECT_TRUE(renderer.HasAllPictures());
}

TEST_F(RendererTest, SheetsKeepTheirSprites) {
  Image picture = Filled(64, 32, kRed);
  for (int y = 3; y < 11; y++)
    for (int x = 30; x < 38; x++) std::copy_n(Filled(1, 1, kGreen).At(0, 0), 4, picture.At(x, y));
  std::string file = WriteSpriteSheet(
      picture, {{.name = "gem", .pixels = {2, 3, 20, 10}, .pivot = {0.5f, 0}, .pixelsPerUnit = 10, .left = 3},
                {.name = "coin", .pixels = {30, 3, 8, 8}}});
  SpriteSheet sheet = ReadSpriteSheet(renderer, file);
  ASSERT_EQ(sheet.sprites.size(), 2u);
  EXPECT_EQ(sheet.sprites[0].name, "coin");
  renderer.Draw(sheet.sprites[0], {}, {0, 0, 8, 8});
  EXPECT_EQ(At(0, 0), 0x00ff00u);
  EXPECT_EQ(At(7, 7), 0x00ff00u);

  Renderer none({.screen = Screen::None});
  SpriteSheet measures = ReadSpriteSheet(none, file);
  EXPECT_EQ(measures.sprites[1].Size(), (Vec2f{2, 1}));
  EXPECT_EQ(measures.sprites[1].Bounds(), (Rect{-1, 0, 2, 1}));
  EXPECT_EQ(measures.sprites[1].left, 3);
  EXPECT_EQ(none.TextureSize(measures.texture.Id()), (Vec2f{64, 32}));

  EXPECT_FALSE(ReadSpriteSheet(renderer, "no picture").texture);
  EXPECT_TRUE(ReadSpriteSheet(renderer, std::string_view(file).substr(0, 90)).sprites.empty());
  EXPECT_TRUE(ReadSpriteSheet(renderer, EncodePng(picture)).texture);
}

TEST(Image, SurvivesAFile) {
  Image image = Filled(5, 3, kGreen.WithAlpha(0.2f));
  std::string png = EncodePng(image);
  EXPECT_EQ(DecodeImage(std::as_bytes(std::span(png))), image);
  EXPECT_FALSE(DecodeImage(std::as_bytes(std::span(png).first(20))));
}

}  // namespace
