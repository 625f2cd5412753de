#include "checks/point_check.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/text.h"
#include "checks/faults.h"
#include "config/enums/effectpointtype.h"
#include "config/tables/mainrogue.h"

namespace {
using Names = std::set<std::string_view>;

// Where an effect begins or stays.
constexpr std::string_view kNamesPoint = "effectSearchPosition_Type_Weapon";
// Where an effect carries the bullets that wait on it: numbered from 1.
constexpr std::string_view kNode = "BulletPos_";

struct Wearer {
  std::string_view folder;
  std::vector<std::string_view> points;  // parts of the template on which pieces hang
};
const Wearer kWearers[] = {{"Common/Hero/", {"dressHead", "dressCloak", "dressChest"}},
                           {"Common/Dress/Body/", {"dressHead", "dressCloak"}}};  // over which no armour is seen

void Gather(const JsonValue& json, Names& named) {
  for (const JsonValue& item : json.Items()) Gather(item, named);
  for (const auto& [key, value] : json.Members()) {
    if (key == kNamesPoint) named.insert(value.Text());
    Gather(value, named);
  }
}

void GatherParts(const JsonValue& tree, const std::string& path, std::set<std::string>& parts) {
  for (const JsonValue& child : tree["children"].Items()) {
    const std::string name = path + child["name"].Text();
    parts.insert(name);
    GatherParts(child, name + "/", parts);
  }
}

class PointCheck {
 public:
  explicit PointCheck(const GameData& data) : data_(data) {
    for (const auto& [value, name] : NamedMembers<EffectPointType>::kList) known_.insert(name);
    for (const auto& [asset, json] : data.Documents()) {
      if (asset.starts_with("Common/UnitData/")) Gather(json, known_);
      for (const auto& [name, place] : json["body"]["points"].Members()) ofBodies_.insert(name);
    }
  }

  std::vector<std::string> Run() {
    for (const auto& [asset, json] : data_.Documents()) {
      file_ = &data_.Files().find(asset)->second;
      for (const auto& [name, place] : json["body"]["points"].Members()) Need(name, known_);
      CheckNodes(json["effect"]["nodes"]);
      if (asset.starts_with("Common/UnitData/")) CheckNamed(json);
      for (const Wearer& wearer : kWearers) {
        if (file_->path.rfind('/') + 1 == wearer.folder.size() && asset.starts_with(wearer.folder)) {
          CheckWorn(json["template"], wearer);
        }
      }
      CheckClips(json["template"]);
    }
    CheckMaps();
    return faults_.Take();
  }

 private:
  void Need(std::string_view name, const Names& known) {
    if (!known.contains(name)) faults_.Add(*file_, NoSuch("point", name, {known.begin(), known.end()}));
  }

  void CheckNamed(const JsonValue& json) {
    Names named;
    Gather(json, named);
    for (const std::string_view name : named) Need(name, ofBodies_);
  }

  void CheckNodes(const JsonValue& nodes) {
    std::vector<std::string> names;
    for (std::size_t i = 1; i <= nodes.Members().size(); ++i) names.push_back(Format("{0}{1}", kNode, i));
    for (const auto& [name, place] : nodes.Members()) Need(name, {names.begin(), names.end()});
  }

  void CheckWorn(const JsonValue& tree, const Wearer& wearer) {
    std::set<std::string> parts;
    GatherParts(tree, "", parts);
    std::vector<std::string_view> names;
    for (const std::string& part : parts) names.push_back(std::string_view(part).substr(part.rfind('/') + 1));
    for (const std::string_view point : wearer.points) {
      if (std::ranges::count(names, point) == 0) faults_.Add(*file_, NoSuch("point", point, names));
    }
  }

  // Each clip that a part of the tree plays moves what lies below this part.
  void CheckClips(const JsonValue& tree) {
    std::set<std::string> parts{""};
    GatherParts(tree, "", parts);
    for (const JsonValue& component : tree["components"].Items()) {
      for (const JsonValue& path : component["clips"].Items()) {
        const auto clip = data_.Documents().find(path.Text());
        if (clip == data_.Documents().end()) continue;
        Names missing;
        for (const JsonValue& track : clip->second["clip"]["tracks"].Items()) {
          if (!parts.contains(track["path"].Text())) missing.insert(track["path"].Text());
        }
        for (const std::string_view part : missing) {
          faults_.AddAt(*file_, path.Text(),
                        Format("the clip \"{0}\" moves \"{1}\", which isn't there", path.Text(), part));
        }
      }
    }
    for (const JsonValue& child : tree["children"].Items()) CheckClips(child);
  }

  // The map of a world has a point for each of its expeditions.
  void CheckMaps() {
    ConfigManager tables(data_.Tables());
    std::map<std::string_view, std::size_t> expeditions;  // by world
    for (const MainrogueData& row : ConfigRows<MainrogueData>(tables.GetConfigDicByType(MainrogueData::kTable))) {
      const auto map = data_.Documents().find(row.groupNodePath);
      if (map == data_.Documents().end() || ++expeditions[row.uiGroup] <= map->second["stages"].Items().size())
        continue;
      faults_.Add(data_.Files().find(map->first)->second,
                  Format("\"stages\" has no point for the expedition {0}", row.id));
    }
  }

  const GameData& data_;
  const GameData::File* file_ = nullptr;
  Names known_, ofBodies_;
  Faults faults_;
};
}  // namespace

std::vector<std::string> CheckPoints(const GameData& data) { return PointCheck(data).Run(); }
