#pragma once
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// A picture in memory: four bytes a pixel (red, green, blue, alpha, not premultiplied), rows from the top.
struct Image {
  int width = 0, height = 0;
  std::vector<uint8_t> pixels;

  Image() = default;
  Image(int width, int height) : width(width), height(height), pixels(size_t(width) * height * 4) {}
  explicit operator bool() const { return !pixels.empty(); }
  uint8_t* At(int x, int y) { return &pixels[(size_t(y) * width + x) * 4]; }
  const uint8_t* At(int x, int y) const { return &pixels[(size_t(y) * width + x) * 4]; }
  bool operator==(const Image&) const = default;
};

Image DecodeImage(std::span<const std::byte> file);  // PNG or JPEG; empty where it is neither
std::string EncodePng(const Image& image);
