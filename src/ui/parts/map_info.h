#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "config/text_reference.h"
#include "engine/app.h"
#include "ui/framework/ui_config.h"
#include "ui/framework/view.h"

// What a map has in store, each with an explanation: lists that open above the screen which shows the pictures.

void ShowMapFeatures(const std::vector<std::int32_t>& mapBuffs);  // rows of the table mapBuff
void ShowMapMonsters(int mapId);
void ShowMonsters(std::string_view monsters);  // ids, as cells have them

// A picture, a name and what it means.
class MapInfoRow final : public UiPart {
 public:
  static constexpr float kHeight = 148;

  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Picture frame{*this, "frame"};
  Picture element{*this, "element"};
  Text name{*this, "name"};
  Text info{*this, "info"};

  void Show(std::string_view sprite, std::string_view nameText, std::string_view infoText) {
    icon.Set(GetApp().assets.LoadSprite(std::string(sprite)));
    name.Set(Utility::GetLangValueByLine(nameText));
    info.Set(Utility::GetLangValueByLine(infoText));
    frame.Hide();
    element.Hide();
  }
  void ShowFrame(std::string_view sprite) {
    frame.Show();
    frame.Set(GetApp().assets.LoadSprite(sprite));
  }
  void ShowElement(int number) {
    element.Show(number != 0);
    if (number) element.Set(GetApp().assets.LoadSprite(UiConfig::SpriteOf(UiConfig::kWeaponProperty, number)));
  }
};
