#pragma once
#include "config/texts/login.h"
#include "engine/tween.h"
#include "ui/framework/view.h"

struct GuidedialogData;
struct StepData;

// Somebody speaks: a figure at the side, the name, and words that appear letter by letter. Lines without a name are
// told by nobody.
class GuideDialog final : public UiPart {
 public:
  Picture npcImage{*this, "npcImage"};
  Text npcNameText{*this, "box/npcNameText"};
  Text contentText{*this, "box/contentText"};
  Text clickTipsText{*this, "box/clickTipsText", Lang::Login::TapToContinue};

  void OnCreate() override;
  void ShowDialog(const StepData& step, const GuidedialogData& line);
  bool ClickNpc();  // a touch: true where all words stood there, else it brings the rest

 private:
  void PlaceBox(bool hasSpeaker, float offset);
  void LayWords(int inward);
  void ShowNpcDialog(const GuidedialogData& line, bool isFirst);

  Weak<Tween> typing_;
  Weak<Object> box_;
  Area boxPlace_;         // as the layout has it
  float raised_[2] = {};  // what the steps before have added to it, with the speaker at the right and at the left
  float wordsTop_ = 0;
};

// A text of the tutorial in the player's language, with the player's name where it belongs.
std::string GuideText(std::string_view reference);
