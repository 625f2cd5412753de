#include "ui/framework/text_effects.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>

#include "base/messages/globalmsg.h"
#include "config/cells.h"
#include "config/tables/quote.h"
#include "config/text_reference.h"
#include "core/audio_mgr.h"
#include "core/platform.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "ui/framework/popup.h"

namespace {
// Explains a word of a text.
class SkillInfoTipsPanel final : public UiPart {
 public:
  Text title{*this, "title"};
  Button close{*this, "close", &SkillInfoTipsPanel::Close};
  Text info{*this, "info"};

  void Init(const std::string& word, int quoteId) {
    title.Set(word);
    info.Set(Utility::GetLangValueByLine(ConfigUtility::GetQuoteData(quoteId)->infoTextPath));
  }

 private:
  void Close() { GetObject().SetActive(false); }
};
REGISTER_COMPONENT(SkillInfoTipsPanel);

std::map<std::string, void (*)(), std::less<>>& Targets() {
  static std::map<std::string, void (*)(), std::less<>> targets;
  return targets;
}
}  // namespace

void IncrementText::OnStart() {
  const Weak<TextWidget> text = Get<TextWidget>();
  const auto show = [text, type = showType](float value) {
    char shown[32];
    std::snprintf(shown, sizeof shown, type == ShowType::Integer ? "%.0f" : "%.2f",
                  double(type == ShowType::Integer ? std::ceil(value) : value));
    text->text = shown;
  };
  GetApp().tweens.Play(Tween(
      *this, [from = minNum] { return from; }, show, maxNum, time));
}

void IncrementText::Describe(Fields& fields) {
  fields("minNum", minNum)("maxNum", maxNum)("time", time)("showType", showType);
}

void UiTextSpace::Modify(TextLayout& text) {
  int inLine = 0;
  for (Letter& letter : text.letters) {
    letter.place.x += textSpacing * static_cast<float>(inLine);
    inLine = letter.character == '\n' ? 0 : inLine + 1;
  }
}

void UiTextSpace::Describe(Fields& fields) { fields("textSpacing", textSpacing); }

void FontGradient::OnFrame() {
  rate_ -= GetApp().clock.delta;
  if (rate_ < -1) {
    rate_ = 1;
    sweep_ = sweep_ % 4 + 1;  // the first comes but once
  }
  if (const auto text = Get<TextWidget>()) text->Refresh();
}

void FontGradient::Modify(TextLayout& text) {
  if (text.letters.empty()) return;
  const std::pair<Color, Color> pairs[] = {{leftColor, rightColor},
                                           {middleColor, leftColor},
                                           {rightColor, middleColor},
                                           {middleColor, rightColor},
                                           {leftColor, middleColor}};
  const auto [left, right] = pairs[sweep_];
  const auto [first, last] = std::ranges::minmax_element(text.letters, {}, [](const Letter& l) { return l.place.x; });
  const float start = first->place.x, width = std::max(last->place.x + last->advance - start, 1.f);
  const auto at = [&, left = left, right = right](float x) {
    const float t = std::clamp((x - start) / width + rate_, 0.f, 1.f);
    return Color{left.r + (right.r - left.r) * t, left.g + (right.g - left.g) * t, left.b + (right.b - left.b) * t};
  };
  for (Letter& letter : text.letters) {
    const Color from = at(letter.place.x), to = at(letter.place.x + letter.advance);
    letter.colors = {from, to, to, from};
  }
}

void FontGradient::Describe(Fields& fields) {
  fields("leftColor", leftColor)("middleColor", middleColor)("rightColor", rightColor);
}

TextLinkClickListener::Target::Target(std::string_view link, void (*open)()) { Targets().emplace(link, open); }

void TextLinkClickListener::OnPointer(const PointerEvent& event) {
  const TextLink* link = Get<TextWidget>()->LinkAt(event.position);
  if (!link) return;
  if (onLink) return onLink(*link);
  if (const auto target = Targets().find(link->id); target != Targets().end()) return target->second();
  if (link->id.find_first_not_of("0123456789") != std::string::npos) return Platform::Instance().OpenUrl(link->id);
  const auto view = GetObject().GetInParents<View>();
  Object& above = view ? view->GetObject() : GetObject().GetInParents<Canvas>()->GetObject();
  ShowPopup<SkillInfoTipsPanel>(above).Init(link->text, Int(link->id));
}

void FollowLinks(TextWidget& text) {
  text.GetObject().GetOrAdd<TextLinkClickListener>();
  text.touchable = true;
}

void PicLangController::OnStart() {
  Load();
  changeLanguage_ = {MessageManager::Instance(), GlobalMsg::ChangeLanguage::kId, Bind<&PicLangController::Load>(this)};
}

void PicLangController::Load() {
  Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(LangText{ConfigTypeEnum::Picturelang, picLangId}.Get());
}

void PicLangController::Describe(Fields& fields) { fields("picLangId", picLangId); }

void PlayButtonSound::OnPointer(const PointerEvent&) {
  if (!soundPath.empty()) AudioMgr::Instance().PlaySoundClip(soundPath);
}

void PlayButtonSound::Describe(Fields& fields) { fields("soundPath", soundPath); }

void DisableObj::OnEnable() {
  CancelCalls();
  CallLater("Hide", seconds);
}

void DisableObj::Describe(Fields& fields) { fields("seconds", seconds); }

REGISTER_COMPONENT(IncrementText);
REGISTER_COMPONENT(UiTextSpace);
REGISTER_COMPONENT(FontGradient);
REGISTER_COMPONENT(TextLinkClickListener);
REGISTER_COMPONENT(PicLangController);
REGISTER_COMPONENT(PlayButtonSound);
REGISTER_COMPONENT(DisableObj, &DisableObj::Hide);
