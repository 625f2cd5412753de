#pragma once
#include <string_view>

#include "engine/component.h"
#include "engine/geometry.h"

struct GachaData;

// Where something is called: a gate under the sky of its pool, and before it what may come. Those that are named tell
// more at a touch.
class LotteryStage final : public Component {
 public:
  void Show(const GachaData& pool);
  void Flare();  // the call was heard

  void OnCreate() override;
  void OnFrame() override;

 private:
  Object& Add(std::string_view cell, const Color& light);  // at a PicturePlace, above those before it
  void ShowPictures(const GachaData& pool);
  void ShowGear(const GachaData& pool);
  void ShowTemplates(const GachaData& pool);
  void ShowNames(const GachaData& pool);

  Weak<Object> sky_, swirl_, figures_, names_;
};
