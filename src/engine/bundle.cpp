#include "engine/bundle.h"

#include "base/files.h"
#include "base/json.h"

std::string_view AssetName(std::string_view path) { return path.substr(path.rfind('/') + 1); }

std::string BundlePath(std::string_view path) {
  if (path.ends_with('@')) {
    path.remove_suffix(1);
  } else {
    path = path.substr(0, path.rfind('/'));
  }
  return std::string(path) + ".asset";
}

std::string LowerCase(std::string_view path) {
  std::string lower(path);
  for (char& c : lower) {
    if ('A' <= c && c <= 'Z') c = char(c + 'a' - 'A');
  }
  return lower;
}

void WriteBundle(const std::string& file, const BundleContent& content) {
  ZipWriter archive;
  for (const auto& [name, bytes] : content) archive.Add(name, bytes, ZipWriter::Method::Store);
  WriteFile(file, archive.Finish());
}

BundleManifest BundleManifest::Read(const std::string& text) {
  BundleManifest manifest;
  ReadJson(text, manifest.dependencies);
  return manifest;
}

void BundleManifest::Write(const std::string& file) const { WriteBundle(file, {{kName, WriteJson(dependencies)}}); }
