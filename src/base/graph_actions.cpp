/*
 * Small building blocks for state graphs: they store, add and compare values, copy lists, send
 * events and wait for frames. An action reads its inputs through the GraphRun it is given and
 * writes results back the same way, by assignment where the type is fixed and with Store where a
 * value may be of several types. Where an action both sends and finishes, it sends first.
 * WaitFrameAction, and GetBattleFrameAction if asked, outlast Enter and go on in Update.
 * CommonGraphActions gathers them all for the code that reads graphs.
 */
#include "base/graph_actions.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/integer.h"

namespace {
constexpr int kFramesPerSecond = 15;

template <class T>
using ListOf = std::vector<T>;

struct Set {
  Var<GraphValue> variable, value;
  GRAPH_FIELDS(variable, value)

  void Enter(GraphRun run) {
    run.Store(variable, run[value]);
    run.Finish();
  }
};

struct Add {
  Var<GraphValue> variable, value;
  GRAPH_FIELDS(variable, value)

  void Enter(GraphRun run) {
    const double sum = NumberOf(run[variable]) + NumberOf(run[value]);
    // An int variable stays an int: the sum is cut toward zero and held to the int range, so 3
    // plus 0.5 leaves 3. Otherwise the sum is stored as a float.
    if (int* whole = run.Find<int>(variable)) {
      *whole = ToInt32(sum);
    } else {
      run.Store(variable, static_cast<float>(sum));
    }
    run.Finish();
  }
};

struct If {
  Var<GraphValue> value, is = GraphValue(true);
  Var<MsgId> send, otherwise;
  GRAPH_FIELDS(value, is, send, otherwise)

  void Enter(GraphRun run) {
    const GraphValue &a = run[value], &b = run[is];
    // Numbers are compared by value even if one is an int and the other a float, so 2 equals 2.0.
    // Any other pair goes by GraphValue's own comparison.
    const bool equal = IsNumber(a) && IsNumber(b) ? NumberOf(a) == NumberOf(b) : a == b;
    run.Send(run[equal ? send : otherwise]);
    run.Finish();
  }
};

struct Compare {
  Var<GraphValue> value, to;
  Var<MsgId> less, equal, greater;
  GRAPH_FIELDS(value, to, less, equal, greater)

  void Enter(GraphRun run) {
    const double a = NumberOf(run[value]), b = NumberOf(run[to]);
    // A NaN is neither less nor greater, so it ends up at equal.
    run.Send(run[a < b ? less : a > b ? greater : equal]);
    run.Finish();
  }
};

struct RandomInt {
  Var<int> min, max, variable;
  GRAPH_FIELDS(min, max, variable)

  void Enter(GraphRun run) {
    run[variable] = run.Host<GraphHost>().Source().Range(run[min], run[max]);
    run.Finish();
  }
};

struct GetItem {
  Var<GraphValue> list, variable;
  Var<int> index;
  Var<MsgId> missing;
  GRAPH_FIELDS(list, variable, index, missing)

  void Enter(GraphRun run) {
    // The value holds one type at a time, so at most one Get stores something, and && stops there.
    // The event goes out when all three fail: for a place outside the list, but also for a value
    // that is no such list.
    if (!Get<int>(run) && !Get<float>(run) && !Get<std::string>(run)) run.Send(run[missing]);
    run.Finish();
  }

  // False, with nothing stored, where the value is no list of T or the index is outside 0 to size
  // - 1.
  template <class T>
  bool Get(GraphRun run) {
    const auto* items = std::get_if<ListOf<T>>(&run[list]);
    const int place = run[index];
    if (!items || place < 0 || place >= static_cast<int>(items->size())) return false;
    run.Store(variable, (*items)[place]);
    return true;
  }
};

struct SendEvent {
  Var<MsgId> event;
  Var<int> data;
  Var<GraphObject> target;
  bool toAll = false;
  GRAPH_FIELDS(event, data, target, toAll)

  void Enter(GraphRun run) {
    auto& host = run.Host<GraphHost>();
    // With both toAll and a target given, the target is ignored.
    if (toAll) {
      host.SendToAll(run[event], run[data]);
    } else if (target.isSet) {
      host.SendTo(run[target], run[event], run[data]);
    } else {
      run.Send(run[event], run[data]);
    }
    run.Finish();
  }
};

struct GetEventData {
  Var<int> variable;
  GRAPH_FIELDS(variable)

  void Enter(GraphRun run) {
    run[variable] = run.Machine().EventData();
    run.Finish();
  }
};

// Copies items [startIndex, endIndex) of a list, or those at the places that indexArray names.
struct ArrayCopyActionState {
  Var<GraphValue> srcArray, targetArray;
  Var<int> startIndex, endIndex;
  Var<ListOf<int>> indexArray;
  Var<bool> isUseIndexs;
  GRAPH_FIELDS(srcArray, targetArray, startIndex, endIndex, indexArray, isUseIndexs)

  void Enter(GraphRun run) {
    // Each call does nothing unless source and target both hold lists of its T. So at most one of
    // them copies, and lists of different types leave the target as it was.
    Copy<int>(run);
    Copy<float>(run);
    Copy<std::string>(run);
    run.Finish();
  }

  template <class T>
  void Copy(GraphRun run) {
    const auto* source = std::get_if<ListOf<T>>(&run[srcArray]);
    auto* target = run.Find<ListOf<T>>(targetArray);
    if (!source || !target) return;
    // Both may be the same list. The inner Copy clears the target first, so the items are set
    // aside before they would be lost.
    if (source == target) {
      const ListOf<T> copy = *source;
      Copy(run, copy, *target);
    } else {
      Copy(run, *source, *target);
    }
  }

  template <class T>
  void Copy(GraphRun run, const ListOf<T>& source, ListOf<T>& target) {
    target.clear();
    if (run[isUseIndexs]) {
      // at throws for a place outside the source, negative ones included; the target then keeps
      // what was added so far and Finish isn't reached.
      for (const int index : run[indexArray]) target.push_back(source.at(index));
    } else {
      // From 1 to 3 of {a, b, c, d} gives b and c; an end that is not above the start gives an
      // empty list.
      for (int i = run[startIndex]; i < run[endIndex]; ++i) target.push_back(source.at(i));
    }
  }
};

// Copies the list of that number.
struct GetArrayActionState {
  ListOf<Var<GraphValue>> arrSrcArray;
  Var<int> index;
  Var<GraphValue> targetArray;
  GRAPH_FIELDS(arrSrcArray, index, targetArray)

  void Enter(GraphRun run) {
    const int place = run[index];
    // A number outside the lists stores nothing, and the action still finishes.
    if (place >= 0 && place < static_cast<int>(arrSrcArray.size())) run.Store(targetArray, run[arrSrcArray[place]]);
    run.Finish();
  }
};

struct ConvertStrToFloatAction {
  Var<std::string> srcValue;
  Var<float> storeResult;
  GRAPH_FIELDS(srcValue, storeResult)

  void Enter(GraphRun run) {
    const std::string& text = run[srcValue];
    float number = 0;  // also of a text that is none
    // Takes the number at the front, whatever the locale: "2.5x" gives 2.5. Leading blanks and a
    // plus sign are not skipped and leave 0.
    std::from_chars(text.data(), text.data() + text.size(), number);
    if (srcValue.isSet) run[storeResult] = number;
    run.Finish();
  }
};

// Whether a stage of a boss is over: its health fell below the stage's share, or the stage's time is up.
struct CheckConditionAction {
  Var<float> curStageHpRate, curHpRate, curStageTime;
  Var<int> aiStartTime, curTime, cAllStageCount, curStageIndex;
  Var<bool> storeResult;
  GRAPH_FIELDS(curStageHpRate, curHpRate, curStageTime, aiStartTime, curTime, cAllStageCount, curStageIndex,
               storeResult)

  void Enter(GraphRun run) {
    run[storeResult] = IsOver(run);
    run.Finish();
  }

  bool IsOver(GraphRun run) {
    if (run[curStageIndex] >= run[cAllStageCount]) return false;
    // A share of 0 or less turns the health check off, and time alone decides.
    if (run[curStageHpRate] > 0 && run[curHpRate] < run[curStageHpRate]) return true;
    // Rounded down: 2.5 seconds are 37 frames, and as the comparison is strict the stage is over
    // at the 38th. A time shorter than one frame means no limit.
    const int frames = ToInt32(std::floor(run[curStageTime] * kFramesPerSecond));
    return frames >= 1 && run[curTime] - run[aiStartTime] > frames;
  }
};

struct GetBattleFrameAction {
  Var<int> storeValue;
  bool everyFrame = false;
  GRAPH_FIELDS(storeValue, everyFrame)

  void Enter(GraphRun run) {
    run[storeValue] = run.Frame();
    // With everyFrame the action doesn't finish by itself, and Update keeps the number current.
    if (!everyFrame) run.Finish();
  }
  void Update(GraphRun run) { run[storeValue] = run.Frame(); }
};

// Finishes so many frames after it began. A time in seconds counts where no frames are given, and becomes frames for
// good: later waits take as long, whatever the seconds then say.
struct WaitFrameAction {
  Var<int> time = 1;
  Var<float> floatTime;
  Var<MsgId> finishEvent;
  GRAPH_FIELDS(time, floatTime, finishEvent)

  int start = 0;

  void Enter(GraphRun run) {
    // Rounded down, but to one frame at least: 0.5 seconds become 7 frames, 0.01 seconds become 1.
    if (run[time] < 1 && run[floatTime] > 0) run[time] = std::max(1, ToInt32(run[floatTime] * kFramesPerSecond));
    start = run.Frame();
    // With neither time given there is nothing to wait for, and the event goes out on entering.
    if (run[time] < 1) End(run);
  }
  void Update(GraphRun run) {
    if (run.Frame() - start >= run[time]) End(run);
  }
  void End(GraphRun run) {
    run.Send(run[finishEvent]);
    run.Finish();
  }
};

}  // namespace

// The structs are in an unnamed namespace, so this list is the way to them from outside; a new
// action has to be added here.
std::span<const GraphActionType> CommonGraphActions() {
  return GraphActions<Set, Add, If, Compare, RandomInt, GetItem, SendEvent, GetEventData, ArrayCopyActionState,
                      GetArrayActionState, ConvertStrToFloatAction, CheckConditionAction, GetBattleFrameAction,
                      WaitFrameAction>();
}
