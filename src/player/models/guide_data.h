#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "config/enums/guidestate.h"

// The tutorial's guides and their steps, as its document tells them. A guide has conditions under which it begins, a
// first step and a finishing one, and a number, its value: the bit that the server keeps for it. Steps lead to one
// another. What they say are rows of the table guidedialog.

enum class GuideType : std::int32_t { FORCE, FREE };  // a free one gives way when another could begin
enum class FinishType : std::int32_t { WITH_ID, END_STEP };

enum class CompleteType : std::int32_t {
  ARROW,        // the player presses what the step points at, and can press nothing else
  DIALOG,       // touches anywhere, once the words stand there
  EVENT,        // somebody sends "guide.doNextStep"; until then nothing can be touched
  WAIT,         // the same
  PASS,         // at once
  NOMASK,       // presses what the step points at, or does something else before
  TIPS,         // touches anywhere
  EVENTNOMASK,  // as EVENT, but the game goes on
  CG,           // the same
  DELAY,        // some seconds go by
};

enum class GuideAlign : std::int32_t { INVALID, RIGHT, LEFT, TOP_RIGHT, TOP_LEFT, BOTTOM_RIGHT, BOTTOM_LEFT };
enum class ArrowMask : std::int32_t { CIRCLE, RECTANG };

struct ArrowData {
  float delayShow = 0;  // seconds
  bool showMask = true;
  ArrowMask mask = ArrowMask::CIRCLE;
  std::string objPath;  // of what it points at: names joined by "/", from anywhere above it
};
JSON_FIELDS(ArrowData, delayShow, showMask, mask, objPath)

struct DialogData {
  bool showMask = true;
  float delayShow = 0;
  float offsetY = 0;
  bool firstShowDialog = false;  // the speaker comes in, in place of only talking on
};
JSON_FIELDS(DialogData, showMask, delayShow, offsetY, firstShowDialog)

struct StepData {
  std::int32_t id = 0, nextId = 0;
  std::int32_t npcMsgId = -1;  // row of guidedialog
  bool needSendMessage = false;
  std::int32_t handFunction = 0;  // what it does to the game, see guide/hand_functions.h
  std::string handParams;
  std::string beforeStepStart;  // see guide/guide_condition.h
  bool useArrow = false, useDialog = false;
  float delayTime = 0;  // seconds of DELAY
  ArrowData arrowData;
  DialogData dialogData;
  CompleteType completeType = CompleteType::ARROW;
  GuideAlign align = GuideAlign::RIGHT;  // where words stand beside what it points at
};
JSON_FIELDS(StepData, id, nextId, npcMsgId, needSendMessage, handFunction, handParams, beforeStepStart, useArrow,
            useDialog, delayTime, arrowData, dialogData, completeType, align)

struct ChildNode {
  std::int32_t stepId = -1;
};
JSON_FIELDS(ChildNode, stepId)

struct RecordNode {
  std::int32_t id = 0, sortId = 0;  // guides are tried in the order of the latter
  std::string name;
  std::int32_t value = -1;
  std::int32_t startId = 0, finishId = 0;  // the latter's begin tells the server
  std::vector<ChildNode> childNodeList;
  std::string nodeCondition;
  std::int32_t complete = 0;
  GuideType guideType = GuideType::FORCE;
  FinishType finishType = FinishType::WITH_ID;  // it ends at its finishing step, or at the last of its list
};
JSON_FIELDS(RecordNode, id, sortId, name, value, startId, finishId, childNodeList, nodeCondition, complete, guideType,
            finishType)

struct GuideDocument {
  std::vector<RecordNode> nodeList;
  std::vector<StepData> stepList;
};
JSON_FIELDS(GuideDocument, nodeList, stepList)

// How far the player is in the tutorial, and which of its guides runs.
class GuideDataManager {
 public:
  bool guideOpen = true;  // the switch: while it is off no guide begins, and all count as finished
  std::string document;   // a GuideDocument as JSON, for the next login

  // A login. Whatever is wrong with the document costs the guides that it concerns, never the login.
  void InitGuideData(std::string_view noviceFlags, std::uint32_t progress);

  std::uint32_t guideProgress = 0;  // 0 until the first battle was fought
  bool LeadsFirstBattle() const;    // there is a guide for it

  bool IsInGuide() const { return guideState_ == GuideState::UNDERWAY; }
  bool IsInGuide(int value) const { return IsInGuide() && currentGuideValue_ == value; }
  bool IsGuideComplete(int value) const;
  void SetGuideComplete(int value, bool isComplete);
  void SetFirstBattleComplete(bool isComplete);  // with all its guides
  void Begin(const RecordNode& guide);
  void Finish() { guideState_ = GuideState::FINISH; }
  void InitFreeGuideState();  // a free guide gives way

  const std::vector<RecordNode>& Guides() const { return guides_.nodeList; }
  const RecordNode* GetRecordNodeByValue(int value) const;
  const StepData* GetStepDataById(int stepId) const;  // null also for the step that stands for none
  const RecordNode* GuideStartingAt(int stepId) const;
  const RecordNode* GuideRecordedAt(int stepId) const;
  bool IsFinishRecordByStepId(int stepId) const;

 private:
  void LoadDocument();
  void SetGuideProgress(std::string_view flags);

  GuideDocument guides_;
  std::int32_t nullStepId_ = 0;
  std::int32_t currentGuideValue_ = 0;
  GuideState guideState_ = GuideState::FINISH;
};

GuideDataManager& OwnGuides();
