#include "checks/reference_check.h"

#include <algorithm>
#include <cctype>

#include "base/text.h"
#include "checks/faults.h"

namespace {
bool IsName(std::string_view text) {
  return !text.empty() && std::isalpha(static_cast<unsigned char>(text[0])) &&
         std::ranges::all_of(text, [](unsigned char c) { return std::isalnum(c) || c == '_'; });
}

bool IsPath(std::string_view text) { return text.starts_with("Common/") || text.starts_with("Chinese/"); }

class ReferenceCheck {
 public:
  explicit ReferenceCheck(const GameData& data) : data_(data), tables_(data.Tables()) {}

  std::vector<std::string> Run() {
    for (const auto& [asset, json] : data_.Documents()) {
      file_ = &data_.Files().find(asset)->second;
      isUnit_ = asset.starts_with("Common/UnitData/");
      Visit(json);
      CheckClips(json["template"]);
    }
    return faults_.Take();
  }

 private:
  void Visit(const JsonValue& json) {
    if (json.IsText()) CheckText(json.Text());
    for (const JsonValue& item : json.Items()) Visit(item);
    for (const auto& [name, value] : json.Members()) {
      if (name.find('|') != name.npos) CheckText(name);  // as lands name what they put in place of props
      Visit(value);
    }
  }

  void CheckText(std::string_view text) {
    if (IsPath(text)) return CheckPaths(text);
    std::string_view name = text;
    const std::string_view sheet = NextPart(name, '|');
    if (isUnit_ || !IsName(sheet) || !IsName(name)) return;  // texts of units join words by the same sign
    const auto table = ConfigUtility::FindConfigInfo(sheet);
    const bool isText = table && table->isLanguage && !data_.HasSheet(sheet);
    const bool isThere =
        isText ? tables_.GetConfigDicByType(table->id).FindKey(name) != nullptr : data_.HasSprite(sheet, name);
    if (!isThere) faults_.Add(*file_, Format("there is no {0} \"{1}\"", isText ? "text" : "picture", text));
  }

  void CheckPaths(std::string_view joined) {
    for (const std::string_view part : Split(joined, joined.find('|') == joined.npos ? ',' : '|')) {
      if (!IsPath(part) || data_.HasPath(part)) continue;
      faults_.AddAt(*file_, part, Format("there is no asset \"{0}\"", part));
    }
  }

  // A clip that brings a picture of its own hides that of the body: it belongs to one body alone.
  void CheckClips(const JsonValue& tree) {
    std::string_view shown;
    for (const JsonValue& child : tree["children"].Items()) {
      if (child["name"].Text() != "Body") continue;
      for (const JsonValue& component : child["components"].Items()) {
        if (!component["sprite"].IsNull()) shown = component["sprite"].Text();
      }
    }
    if (shown.empty()) return;
    for (const JsonValue& component : tree["components"].Items()) {
      for (const JsonValue& path : component["clips"].Items()) {
        const auto clip = data_.Documents().find(path.Text());
        if (clip != data_.Documents().end()) CheckClip(path.Text(), clip->second["clip"], shown);
      }
    }
  }

  void CheckClip(std::string_view path, const JsonValue& clip, std::string_view shown) {
    for (const JsonValue& track : clip["tracks"].Items()) {
      if (track["path"].Text() != "Body" || track["property"].Text() != "Sprite") continue;
      const std::string& picture = track["keys"][0][1].Text();
      if (picture.substr(0, picture.find('_')) == shown.substr(0, shown.find('_'))) continue;  // its other poses
      faults_.AddAt(*file_, path, Format("the clip \"{0}\" shows \"{1}\" in place of \"{2}\"", path, picture, shown));
    }
  }

  const GameData& data_;
  ConfigManager tables_;
  const GameData::File* file_ = nullptr;
  bool isUnit_ = false;
  Faults faults_;
};
}  // namespace

std::vector<std::string> CheckReferences(const GameData& data) { return ReferenceCheck(data).Run(); }
