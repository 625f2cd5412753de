#include "screens/guide_check.h"

#include <algorithm>

#include "base/text.h"
#include "checks/read_as.h"
#include "config/tables/guidedialog.h"
#include "config/tables/item.h"
#include "core/common/view_type.h"
#include "engine/app.h"
#include "guide/guide_condition.h"
#include "guide/hand_functions.h"
#include "player/models/guide_data.h"

namespace {
class GuideCheck {
 public:
  GuideCheck(App& app, const JsonValue& document, const GameData::File& file, Faults& faults)
      : file_(file), faults_(faults), guides_(ReadAs<GuideDocument>(document, file, faults)) {
    for (const Weak<Object>& object : app.scenes.All()) paths_.push_back(object->Path());
  }

  void Run() {
    for (const RecordNode& guide : guides_.nodeList) CheckGuide(guide);
    for (const StepData& step : guides_.stepList) CheckStep(step);
  }

 private:
  // Guides are found by their value, steps by their id.
  struct Place {
    std::string_view kind, key;
    int number;
  };
  void Add(const Place& place, std::string_view what) {
    faults_.AddAt(file_, Format("\"{0}\": {1},", place.key, place.number),
                  Format("{0} {1}: {2}", place.kind, place.number, what));
  }

  bool HasStep(int id) const {
    const bool isEnd = std::ranges::any_of(guides_.nodeList, [id](const RecordNode& guide) {
      return !guide.childNodeList.empty() && guide.childNodeList.front().stepId == id;
    });
    return isEnd || std::ranges::count(guides_.stepList, id, &StepData::id) > 0;
  }

  void CheckGuide(const RecordNode& guide) {
    if (guide.value <= 0) return;  // it stands for none
    const Place place{"guide", "value", guide.value};
    for (const int step : {guide.startId, guide.finishId}) {
      if (!HasStep(step)) Add(place, Format("there is no step {0}", step));
    }
    for (const ConditionData& condition : ConditionParse(guide.nodeCondition)) {
      if (!IsKnown(condition))
        Add(place,
            Format("nodeCondition: there is no condition {0} with {1} arguments", condition.id, condition.args.size()));
    }
  }

  void CheckStep(const StepData& step) {
    const Place place{"step", "id", step.id};
    if (std::ranges::count(guides_.stepList, step.id, &StepData::id) > 1) Add(place, "stands there twice");
    if (!HasStep(step.nextId)) Add(place, Format("nextId: there is no step {0}", step.nextId));
    if (step.completeType < CompleteType::ARROW || step.completeType > CompleteType::DELAY) {
      Add(place, Format("completeType: there is no {0}", step.completeType));
    }
    if (step.npcMsgId >= 0 && !GetConfigDic<GuidedialogData>().Find(step.npcMsgId)) {
      Add(place, Format("npcMsgId: there is no row {0} in guidedialog", step.npcMsgId));
    }
    if (step.needSendMessage) CheckFunction(place, step.handFunction, step.handParams);
    for (const ConditionData& action : ConditionParse(step.beforeStepStart)) CheckAction(place, action);
    if (step.useArrow && !HasPlace(step.arrowData.objPath)) {
      Add(place, Format("objPath: no screen has \"{0}\"", step.arrowData.objPath));
    }
  }

  void CheckAction(const Place& place, const ConditionData& action) {
    constexpr int kHandFunction = 1, kLast = 5, kOpen = 4;
    const std::string first = action.args.empty() ? std::string() : action.args.front();
    if (action.id < kHandFunction || action.id > kLast) {
      Add(place, Format("beforeStepStart: there is no action {0}", action.id));
    } else if (action.id == kHandFunction) {
      CheckFunction(place, ToInt(first), action.args.size() > 1 ? action.args[1] : "");
    } else if (action.id >= kOpen) {
      CheckScreen(place, ToInt(first));
    }
  }

  void CheckFunction(const Place& place, int function, std::string_view params) {
    if (!HandFunctionLogic::IsKnown(HandFunctionEnum(function))) {
      Add(place, Format("handFunction: there is no {0}", function));
    } else if (HandFunctionEnum(function) == HandFunctionEnum::SHOW_VIEW) {
      CheckScreen(place, ToInt(NextPart(params, '|')));
    }
  }

  void CheckScreen(const Place& place, int screen) {
    const auto found = std::ranges::find(kScreens, ViewType(screen), &ScreenInfo::type);
    if (found == std::end(kScreens) || found->view.empty()) Add(place, Format("there is no screen {0}", screen));
  }

  bool HasPlace(std::string_view path) const {
    // Cells come with what they show: they go by their number, those of the warehouse by their item.
    const std::string_view last = path.substr(path.rfind('/') + 1);
    if (last.starts_with("item") && GetConfigDic<ItemData>().Find(ToInt(last.substr(4)))) return true;
    if (last.size() < path.size() && last.find_first_not_of("0123456789") == last.npos) {
      path.remove_suffix(last.size() + 1);
    }
    return std::ranges::any_of(
        paths_, [end = "/" + std::string(path)](const std::string& whole) { return ("/" + whole).ends_with(end); });
  }

  const GameData::File& file_;
  Faults& faults_;
  GuideDocument guides_;
  std::vector<std::string> paths_;  // of all that the screens have
};
}  // namespace

void CheckGuides(App& app, const JsonValue& document, const GameData::File& file, Faults& faults) {
  GuideCheck(app, document, file, faults).Run();
}
