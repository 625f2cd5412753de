#include "engine/draw/image.h"

#include <memory>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#define STBI_ONLY_JPEG
#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#include <stb/stb_image.h>
#include <stb/stb_image_write.h>
#pragma GCC diagnostic pop

Image DecodeImage(std::span<const std::byte> file) {
  int width = 0, height = 0;
  std::unique_ptr<stbi_uc, void (*)(void*)> pixels(stbi_load_from_memory(reinterpret_cast<const stbi_uc*>(file.data()),
                                                                         int(file.size()), &width, &height, nullptr, 4),
                                                   stbi_image_free);
  if (!pixels) return {};
  Image image(width, height);
  image.pixels.assign(pixels.get(), pixels.get() + image.pixels.size());
  return image;
}

std::string EncodePng(const Image& image) {
  std::string file;
  auto append = [](void* context, void* data, int size) {
    static_cast<std::string*>(context)->append(static_cast<const char*>(data), size_t(size));
  };
  stbi_write_png_to_func(append, &file, image.width, image.height, 4, image.pixels.data(), image.width * 4);
  return file;
}
