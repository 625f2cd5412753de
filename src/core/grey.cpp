#include "core/grey.h"

#include <algorithm>

#include "engine/ui/graphics.h"

void Utility::SetGrayChilds(Object& object, std::span<const std::string_view> exclude) {
  static const auto grey = std::make_shared<const Material>(Shader::Grey);
  for (Graphic* graphic : object.GetInChildren<Graphic>(true)) {
    if (std::ranges::find(exclude, graphic->GetObject().name) == exclude.end()) graphic->material = grey;
  }
}
