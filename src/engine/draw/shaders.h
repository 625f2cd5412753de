#pragma once
#include <span>
#include <string>

#include "engine/draw/material.h"

// The shaders' sources, and the values by which materials steer them.

struct ShaderValue {
  const char* name;
  int width = 1;  // numbers in each element
  int count = 1;  // elements
};

struct ShaderSource {
  std::span<const ShaderValue> values;
  const char* body;          // "vec4 Paint()", from the inputs that shaders.cpp tells
  const char* texture = "";  // a second one, by its name in materials
  bool limits = false;       // looks at pixels around its own, and so must know where the sprite ends
};

constexpr int kShaderSlots = 16;  // values, each in a vector of four

const ShaderSource& SourceOf(Shader shader);
std::string VertexSource();
std::string FragmentSource(Shader shader);
