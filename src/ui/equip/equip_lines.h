#pragma once
#include <string>

#include "player/item.h"
#include "ui/framework/view.h"

struct SpellData;

// The lines in which screens tell what a piece of equipment has.

// A name and a value.
class EquipAttributesCell final : public UiPart {
 public:
  Text name{*this, "AttName"};
  Text value{*this, "AttValue"};

  void InitCell(std::string attribute, std::string amount);
};

// An affix, which is a skill. One that belongs to a group of skills says its level and opens what the group does.
class EquipAddAttributesCell final : public UiPart {
 public:
  Text info{*this, "AttrInfo"};
  Button details{*this, "SpecialInfo", "", &EquipAddAttributesCell::OnClickItem};

  void InitCell(const SpellData& spell);
  // What a new piece can expect: the affix that a group of random ones gives, and how many more come.
  void InitRandomCell(const Item& item, int randomGroup);
  void InitRandomCellNums(int count);

 private:
  void SetPlain(std::string text);
  void OnClickItem();

  Ref<const SpellData> spell_;
};
