#include "guide/guide_dialog.h"

#include "base/text.h"
#include "config/tables/guidedialog.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "engine/keyboard.h"
#include "engine/ui/kit.h"
#include "player/models/guide_data.h"
#include "player/user_info_manager.h"

REGISTER_COMPONENT(GuideDialog);

std::string GuideText(std::string_view reference) {
  if (reference.empty()) return {};
  std::string text(Utility::GetLangValueByLine(reference));
  const auto put = [&text](std::string_view mark, const std::string& words) {
    for (auto at = text.find(mark); at != text.npos; at = text.find(mark, at + words.size())) {
      text.replace(at, mark.size(), words);
    }
  };
  put("WASD",
      PrintedOn('W') + PrintedOn('A') + PrintedOn('S') + PrintedOn('D'));  // elsewhere they are called otherwise
  put("PName", Plain(User().playerInfo.name));
  return text;
}

void GuideDialog::OnCreate() {
  box_ = &Kit::AddPanel(GetObject(), "box");
  UiPart::OnCreate();
  boxPlace_ = box_->area;
  wordsTop_ = contentText.GetObject().area.position.y;
  for (ImageWidget* image : GetObject().GetInChildren<ImageWidget>(true)) image->touchable = false;
}

void GuideDialog::ShowDialog(const StepData& step, const GuidedialogData& line) {
  const bool hasSpeaker = !line.npcName.empty();
  float& raised = raised_[!hasSpeaker || line.npcAlign > 0];
  if (hasSpeaker) raised += step.dialogData.offsetY;
  PlaceBox(hasSpeaker, raised);
  npcImage.Show(hasSpeaker);
  npcNameText.Show(hasSpeaker);
  if (typing_) typing_->Kill();
  contentText->text = GuideText(line.npcMsg);
  contentText->shownLetters = -1;
  LayWords(!hasSpeaker ? 0 : line.npcAlign > 0 ? 1 : -1);
  if (hasSpeaker) ShowNpcDialog(line, step.dialogData.firstShowDialog);
}

// What nobody says needs neither a name nor room for a figure, and hides less of what it speaks of.
void GuideDialog::PlaceBox(bool hasSpeaker, float offset) {
  constexpr float kFlatter = 100, kName = 52;
  box_->area = boxPlace_;
  box_->area.position.y += offset;
  if (!hasSpeaker) {
    box_->area.size.y -= kFlatter;
    box_->area.position.y -= kFlatter / 2;
  }
  contentText.GetObject().area.position.y = wordsTop_ + (hasSpeaker ? 0 : kName);
}

// They leave room for a figure at the left (1) or at the right (-1).
void GuideDialog::LayWords(int inward) {
  constexpr float kFigure = 400, kMargin = 60;
  const float room = inward == 0 ? 0 : kFigure;
  for (Text* text : {&contentText, &npcNameText, &clickTipsText}) {
    Area& area = text->GetObject().area;
    area.anchorMin.x = 0;
    area.anchorMax.x = 1;
    area.pivot.x = 0.5f;
    area.size.x = -(room + 2 * kMargin);
    area.position.x = float(inward) * room / 2;
  }
}

void GuideDialog::ShowNpcDialog(const GuidedialogData& line, bool isFirst) {
  constexpr float kTyping = 1.5f, kComing = 0.35f, kTalking = 0.15f, kWay = 90, kFromMiddle = 600;
  typing_ = GetApp().tweens.Play(TypeText(*contentText, contentText->text, kTyping));
  npcNameText.Set(GuideText(line.npcName));

  // The figure stands at one side of the words, which leave room for it.
  const float inward = line.npcAlign > 0 ? 1.f : -1.f;
  Object& figure = npcImage.GetObject();
  const Vec2f size = figure.Size();
  npcImage.Set(GetApp().assets.LoadSprite(line.npcType));
  figure.area = {{0.5f, 0}, {0.5f, 0}, {0.5f, 0}, {-inward * kFromMiddle, 60}, size};
  figure.scale = {1, 1, 1};
  figure.angles = {};
  std::string_view place = line.npcPicPos;
  if (!place.empty()) {
    std::string_view position = NextPart(place, '|');
    const float x = ToFloat(NextPart(position, ',')), y = ToFloat(NextPart(position, ','));
    const float scale = ToFloat(NextPart(place, '|'));
    figure.area.position = {x, y};
    if (scale > 0) figure.scale = {scale, scale, 1};
    figure.angles.z = ToFloat(place);
  }
  Object& moved = isFirst ? GetObject() : figure;
  const Vec3f end = moved.LocalPosition();
  moved.SetLocalPosition(end - Vec3f{inward * (isFirst ? kWay * 2 : kWay / 3), 0, 0});
  GetApp().tweens.Play(MoveTo(moved, end, isFirst ? kComing : kTalking));
}

bool GuideDialog::ClickNpc() {
  if (!typing_) return true;
  typing_->Complete();
  return false;
}
