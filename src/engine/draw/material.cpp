#include "engine/draw/material.h"

#include <algorithm>

namespace {
template <class List>
auto Find(List& list, std::string_view name) {
  return std::find_if(list.begin(), list.end(), [&](const auto& entry) { return entry.first == name; });
}

}  // namespace

Material::Material(Shader shader) : shader_(shader) { Changed(); }

void Material::SetShader(Shader shader) {
  shader_ = shader;
  Changed();
}

void Material::Set(std::string_view name, const Color& value) { Set(name, {value.r, value.g, value.b, value.a}); }

void Material::Set(std::string_view name, std::span<const float> values) {
  auto entry = Find(values_, name);
  if (entry == values_.end()) entry = values_.insert(entry, {std::string(name), {}});
  if (std::ranges::equal(entry->second, values)) return;
  entry->second.assign(values.begin(), values.end());
  Changed();
}

float Material::Get(std::string_view name) const {
  std::span<const float> values = GetAll(name);
  return values.empty() ? 0 : values[0];
}

std::span<const float> Material::GetAll(std::string_view name) const {
  auto entry = Find(values_, name);
  return entry == values_.end() ? std::span<const float>() : entry->second;
}

void Material::SetTexture(std::string_view name, TextureId texture) {
  auto entry = Find(textures_, name);
  if (entry == textures_.end()) entry = textures_.insert(entry, {std::string(name), {}});
  entry->second = texture;
  Changed();
}

TextureId Material::GetTexture(std::string_view name) const {
  auto entry = Find(textures_, name);
  return entry == textures_.end() ? TextureId{} : entry->second;
}

bool Material::IsPlain() const {
  if (shader_ == Shader::Sprite) return true;
  if (shader_ != Shader::Body) return false;
  auto off = [&](const char* name) { return std::ranges::all_of(GetAll(name), [](float f) { return f == 0; }); };
  return off("_AddColor") && off("_DisolveValue") && off("_OpenOutline") && off("_OpenColorBlink");
}

float Material::Margin() const {
  if (shader_ != Shader::Body || Get("_OpenOutline") <= 0) return 0;
  return std::max({0.0f, Get("_StartSize"), Get("_EndSize")});
}

void Material::Changed() {
  static uint64_t last = 0;
  version_ = ++last;
}
