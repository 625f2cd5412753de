#include "screens/screen_check.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "app/client.h"
#include "base/files.h"
#include "base/log.h"
#include "battle/view/land.h"
#include "checks/read_as.h"
#include "core/common/view_type.h"
#include "engine/app.h"
#include "engine/fields.h"
#include "screens/guide_check.h"
#include "ui/framework/popup.h"

namespace {
constexpr std::string_view kLayouts = "Chinese/UI/Layout/";
constexpr std::string_view kShortForms[] = {"at", "fill", "text", "look", "components"};  // see ApplyLayout

constexpr std::string_view kGallery[] = {"PlayersPanel", "SamplePage", "SharedPanels"};  // they show a player

struct OwnFolder {
  std::string path = std::filesystem::temp_directory_path() / ("screen-check-" + std::to_string(getpid()));
  ~OwnFolder() { RemoveFolder(path); }
};

class ScreenCheck {
 public:
  ScreenCheck(const GameData& data, const std::string& game)
      : data_(data),
        app_({.screen = Screen::None, .assets = game}),
        client_(app_, MakeDesktopPlatform(), own_.path, game, {}) {}

  std::vector<std::string> Run() {
    for (const auto& [asset, json] : data_.Documents()) {
      file_ = &data_.Files().find(asset)->second;
      if (asset.starts_with(kLayouts)) {
        CheckLayout(json);
      } else if (asset.starts_with("Common/Lands/")) {
        CheckColours(ReadAs<Land>(json, *file_, faults_));
      } else if (!json["template"].IsNull()) {
        CheckTree(json["template"]);
      }
    }
    MakeScreens();
    constexpr std::string_view kGuides = "Chinese/GuideConfig/guideConfig";
    if (const auto guides = data_.Documents().find(kGuides); guides != data_.Documents().end()) {
      CheckGuides(app_, guides->second, data_.Files().find(kGuides)->second, faults_);
    }
    return faults_.Take();
  }

 private:
  static std::set<std::string> NamesIn(const JsonValue& fields) {
    std::set<std::string> names;
    for (const auto& member : fields.Members()) names.insert(member.first);
    return names;
  }

  void CheckFields(const JsonValue& json, const std::set<std::string>& known, std::string_view owner) {
    for (const auto& [name, value] : json.Members()) {
      if (known.contains(name)) continue;
      const std::string what = NoSuch(Format("field of {0},", owner), name, {known.begin(), known.end()});
      faults_.AddAt(*file_, Format("\"{0}\"", name), what);
    }
  }

  void CheckComponents(const JsonValue& components) {
    for (const JsonValue& component : components.Items()) {
      const std::string& name = component["class"].Text();
      const ComponentClass* type = ComponentClass::Named(name);
      if (!type) {
        faults_.Add(*file_, Format("there is no component \"{0}\"", name));
        continue;
      }
      auto [known, isNew] = fields_.try_emplace(name);
      if (isNew) {
        Object& owner = app_.scenes.New(name);
        owner.SetActive(false);
        known->second = NamesIn(Fields::Write(owner.Add(*type), owner));
        known->second.insert({"class", "enabled", "operations"});
        owner.Destroy();
      }
      CheckFields(component, known->second, name);
    }
  }

  std::set<std::string> ObjectFields() { return NamesIn(Fields::Write(app_.scenes.New("Any"))); }

  void CheckTree(const JsonValue& tree) {
    static std::set<std::string> known = [this] {
      std::set<std::string> names = ObjectFields();
      names.insert({"name", "active", "components", "children"});
      return names;
    }();
    CheckFields(tree, known, "objects");
    CheckComponents(tree["components"]);
    for (const JsonValue& child : tree["children"].Items()) CheckTree(child);
  }

  void CheckColours(const Land& land) {
    std::vector<std::string> colours = land.shores;
    colours.insert(colours.end(), {land.light, land.around.colour});
    for (const std::string& colour : colours) {
      if (colour.empty() || Color::Parse(colour)) continue;
      faults_.Add(*file_, Format("a colour is written as #1d2633, not \"{0}\"", colour));
    }
  }

  void CheckLayout(const JsonValue& layout) {
    static std::set<std::string> known = [this] {
      std::set<std::string> names = ObjectFields();
      names.insert(std::begin(kShortForms), std::end(kShortForms));
      return names;
    }();
    if (const std::string& like = layout["like"].Text();
        !like.empty() && !data_.Has(Format("{0}{1}", kLayouts, like))) {
      faults_.Add(*file_, NoSuch("layout", like, LayoutNames()));
    }
    for (const auto& [part, values] : layout.Members()) {
      CheckFields(values, known, "layouts");
      CheckComponents(values["components"]);
    }
  }

  std::vector<std::string_view> LayoutNames() const {
    std::vector<std::string_view> names;
    for (const auto& [asset, json] : data_.Documents()) {
      if (asset.starts_with(kLayouts)) names.push_back(std::string_view(asset).substr(kLayouts.size()));
    }
    return names;
  }

  // Each screen, and each part that has a layout of its own. What the client says of layouts meanwhile is wrong.
  void MakeScreens() {
    app_.assets.load = [this, installed = app_.assets.load](std::string_view path) -> AssetPtr {
      const auto layout = data_.Files().find(path);
      if (!path.starts_with(kLayouts) || layout == data_.Files().end()) return installed(path);
      layouts_.push_back(&layout->second);
      auto text = std::make_shared<TextAsset>();
      text->content = layout->second.text;
      return text;
    };
    const Log::Listener listener([this](Log::Level, std::string_view line) { HearOfLayout(line); });
    for (const ScreenInfo& screen : kScreens) {
      if (screen.view.empty() || !ComponentClass::Named(screen.view)) continue;
      View* view = ViewLoadManager::Instance().Load(screen.type);
      if (!view) continue;
      view->GetObject().SetParent(nullptr, false);
      view->GetObject().SetActive(true);
    }
    // Rows, cells and pop-ups, which come with what they show.
    Object& parts = app_.scenes.New("Parts");
    const auto isUnread = [this](std::string_view name) {
      const GameData::File& layout = data_.Files().find(Format("{0}{1}", kLayouts, name))->second;
      return std::ranges::count(layouts_, &layout) == 0 && std::ranges::find(kGallery, name) == std::end(kGallery);
    };
    for (const std::string_view name : LayoutNames()) {
      const ComponentClass* part = ComponentClass::Named(name);
      if (part && isUnread(name)) BuildScreen(parts, std::string(name), *part, ViewShowType::Pop).SetActive(true);
    }
    std::vector<std::string_view> classes;
    for (auto* known = ComponentClass::Known::first; known; known = known->next) classes.push_back(known->name);
    for (const std::string_view name : LayoutNames()) {
      if (isUnread(name)) faults_.Add(Format("{0}{1}.json: {2}", kLayouts, name, NoSuch("screen", name, classes)));
    }
  }

  // "a layout places clsoe, which ..." or "the layout of close in ... failed: ..."
  void HearOfLayout(std::string_view line) {
    for (const std::string_view start : {"a layout places ", "the layout of "}) {
      if (!line.starts_with(start) || !said_.emplace(line).second) continue;
      const std::string_view rest = line.substr(start.size());
      const std::string part = Format("\"{0}\"", rest.substr(0, rest.find_first_of(", ")));
      // One layout can be like another, which is read behind it.
      const auto names = [&part](const GameData::File* file) { return file->text.find(part) != std::string::npos; };
      const auto layout = std::find_if(layouts_.rbegin(), layouts_.rend(), names);
      layout == layouts_.rend() ? faults_.Add(std::string(line)) : faults_.AddAt(**layout, part, line);
    }
  }

  const GameData& data_;
  OwnFolder own_;
  App app_;
  Client client_;
  const GameData::File* file_ = nullptr;
  std::map<std::string, std::set<std::string>> fields_;  // of components, by class
  std::vector<const GameData::File*> layouts_;           // in the order in which the screens read them
  std::set<std::string, std::less<>> said_;
  Faults faults_;
};
}  // namespace

std::vector<std::string> CheckScreens(const GameData& data, const std::string& game) {
  const Log::Sink before = Log::SetSink([](Log::Level, std::string_view) {});
  std::vector<std::string> faults = ScreenCheck(data, game).Run();
  Log::SetSink(before);
  return faults;
}
