#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "engine/ui/controls.h"
#include "engine/ui/scroll.h"

// Ready-made widgets in the client's look: dark, calm panels with soft corners, and one accent colour for what matters.
// Each stands in the middle of its parent, in a size that suits it, until it is given a place. The pictures are the
// sprites of the atlas "Ui"; "Page|ring" names one of another.
namespace Kit {

constexpr Color kAccent = Color::Hex(0xffc23d);
constexpr Color kBright = Color::Hex(0xf4f1e8);  // texts
constexpr Color kQuiet = Color::Hex(0xc6d2e6);   // remarks, labels
constexpr Color kBackground = Color::Hex(0x171c2e);

// All texts have one of three sizes: smaller ones can't be read on a phone.
constexpr float kTitleText = 42, kText = 32, kSmallText = 28;

constexpr float kRowHeight = 64;  // of what a finger shall hit
constexpr float kGap = 20;

inline std::function<std::string()> wordForNothing;  // what an empty list says; the client knows the language

enum class Panel { Card, Inset, Tip };
enum class Look { Normal, Accent };

Object& AddImage(Object& parent, std::string_view name, std::string_view sprite = {}, const Color& color = {});
Object& AddDrawing(Object& parent, std::string_view name, std::string_view sprite, const Area& area,
                   const Color& color = {});  // an image that lets touches through
Object& AddSprite(Object& parent, std::string_view name, std::string_view sprite, Vec2f place = {});  // in its own size
Object& AddPanel(Object& parent, std::string_view name, Panel panel = Panel::Card);
Object& AddText(Object& parent, std::string_view name, std::string_view text, float size = kText,
                const Color& color = kBright);
Object& AddButton(Object& parent, std::string_view name, std::string_view text, Look look = Look::Normal);
void SetLook(ButtonWidget& button, Look look);
Object& AddSlider(Object& parent, std::string_view name);
Object& AddToggle(Object& parent, std::string_view name, std::string_view text = {});
Object& AddTextField(Object& parent, std::string_view name, std::string_view placeholder = {});
Object& AddDropDown(Object& parent, std::string_view name);
Object& AddScroll(Object& parent, std::string_view name);  // its content is "Content", as wide as the view
Object& AddList(Object& parent, std::string_view name);

}  // namespace Kit
