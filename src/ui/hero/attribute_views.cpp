#include <algorithm>
#include <array>

#include "battle/entity/components/attr_mgr.h"
#include "config/cells.h"
#include "config/tables/heroattrpanel.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "player/battle_player.h"
#include "player/user_info_manager.h"
#include "ui/framework/tab_group.h"

namespace {
enum Section { kAttack = 1, kDefence, kOther };
constexpr int kAttackScore = 10001, kDefenceScore = 20001;

std::vector<const HeroattrpanelData*> RowsOf(int section) {
  std::vector<const HeroattrpanelData*> rows;
  for (const HeroattrpanelData& row : GetConfigDic<HeroattrpanelData>()) {
    if (row.type == section && row.id > 0) rows.push_back(&row);
  }
  return rows;
}

// The attributes that a hero fights with while the weapon of that place is in his hands.
struct WeaponAttributes {
  BattlePlayerData player;
  int weapon;
  AttrMgr attributes{player.avatarData};

  WeaponAttributes(const AvatarData& hero, int weaponPos) : player(BattlePlayerOf(hero)), weapon(weaponPos) {
    const auto& worn = player.avatarData.equipDatas;
    const auto held = std::ranges::find(worn, static_cast<std::uint32_t>(weapon), &EquipInfoData::curPos);
    if (held != worn.end()) {
      attributes.SetupActiveWeapon(true, *held);
      attributes.SetupWeaponServantAttrs(*held, player.servantDatas);
    }
    attributes.SetupSkillAttrs(weapon, player);
    attributes.SetupSoulHostelAttrs(player.battleSoulHostelDatas);
  }

  std::int64_t ValueOf(int attribute, bool asRate) const {
    if (attribute == kAttackScore) return attributes.GetAtkScoreValue(weapon, player);
    if (attribute == kDefenceScore) return attributes.GetDefScoreValue(weapon, player);
    const auto type = static_cast<AttrType>(attribute);
    return asRate ? attributes.GetAttrRate(type) : attributes.GetAttrInValue(type);
  }

  std::string TextOf(const HeroattrpanelData& row) const {
    const bool asRate = row.attrType != 0;
    std::int64_t value = ValueOf(row.attrName, row.attrType == 1);
    for (const int more : IntList(row.attrAdd)) value += ValueOf(more, asRate);
    if (!row.attrRegion.empty()) {
      const auto [offset, least, most] = CellFields<int, 3>(row.attrRegion);
      value = std::max<std::int64_t>(least, value + offset);
      if (most >= 1) value = std::min<std::int64_t>(most, value);
    }
    // As few digits as the value needs.
    const auto inTenths = [](double number) {
      const std::string text = Format("{0:F1}", number);
      return text.ends_with(".0") ? text.substr(0, text.size() - 2) : text;
    };
    if (row.attrShowType != 0) return inTenths(static_cast<double>(value) / 10) + "%";
    const bool isSpeed = row.attrName == static_cast<int>(AttrType::AT_SPEED);
    return isSpeed ? inTenths(static_cast<double>(value) / 1000) : std::to_string(value);
  }
};
}  // namespace

class HeroDetailsAttItem final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text value{*this, "value"};

  void SetupData(const HeroattrpanelData& row, std::string text) {
    icon.Set(GetApp().assets.LoadSprite(row.attrIcon));
    name.Set(Utility::GetLangValueByLine(row.attrLang));
    value.Set(std::move(text));
  }
};
REGISTER_COMPONENT(HeroDetailsAttItem);

// Every attribute of a hero, with either of his weapons. Argument: its AvatarData.
class HeroAttrDetailsPopView final : public View<ViewType::HeroAttrDetailsPopView> {
 public:
  Text title{*this, "title", Lang::Heroinfo(10)};
  Button back{*this, "back", &HeroAttrDetailsPopView::HideView};
  Button help{*this, "help", " ", &HeroAttrDetailsPopView::Explain};
  Picture helpSign{*this, "help/sign", "Ui|question"};
  Tabs weapons{*this, "weapons", &HeroAttrDetailsPopView::OnWeapon};
  Text attackTitle{*this, "attackTitle", Lang::Heroinfo(195)};
  Text defenceTitle{*this, "defenceTitle", Lang::Heroinfo(196)};
  Text otherTitle{*this, "otherTitle", Lang::Heroinfo(197)};
  RowList<HeroDetailsAttItem> attack{*this, "attack", 84};
  RowList<HeroDetailsAttItem> defence{*this, "defence", 84};
  RowList<HeroDetailsAttItem> other{*this, "other", 84};

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    hero_ = args.empty() ? *UserInfoManager::Instance().playerInfo.selectAvatar() : *args[0].As<const AvatarData*>();
    weapons->InitTabGroup({Lang::Heroinfo(64), Lang::Heroinfo(65)}, 0);
    LoadViewEnd();
  }

 private:
  void OnWeapon(int weapon) {
    const WeaponAttributes attributes(hero_, weapon + 1);
    for (const auto& [list, section] :
         {std::pair{&attack, kAttack}, std::pair{&defence, kDefence}, std::pair{&other, kOther}}) {
      const auto rows = RowsOf(section);
      std::vector<std::string> texts;
      for (const HeroattrpanelData* row : rows) texts.push_back(attributes.TextOf(*row));
      list->Show(static_cast<int>(rows.size()), [rows, texts](HeroDetailsAttItem& item, int i) {
        item.SetupData(*rows[static_cast<std::size_t>(i)], texts[static_cast<std::size_t>(i)]);
      });
    }
  }
  void Explain() {
    MessageManager::Instance().Dispatch(MsgType::ViewMsg::show, ViewType::HeroDetailsExplainPopView);
  }

  AvatarData hero_;
};
REGISTER_VIEW(HeroAttrDetailsPopView);

class HeroDetailsExplainItem final : public UiPart {
 public:
  Picture icon{*this, "icon"};
  Text content{*this, "content"};

  void SetupData(const HeroattrpanelData& row) {
    icon.Set(GetApp().assets.LoadSprite(row.attrIcon));
    content.Set(Format("<color=#ffc23d>{0}</color>{1}{2}", Utility::GetLangValueByLine(row.attrLang),
                       Lang::Heroattributes(96).Get(), Utility::GetLangValueByLine(row.attrExplain)));
  }
};
REGISTER_COMPONENT(HeroDetailsExplainItem);

// What the attributes mean.
class HeroDetailsExplainPopView final : public View<ViewType::HeroDetailsExplainPopView> {
 public:
  Text title{*this, "title", Lang::Heroattributes(62)};
  Button back{*this, "back", &HeroDetailsExplainPopView::HideView};
  Tabs sections{*this, "sections", &HeroDetailsExplainPopView::OnSection};
  RowList<HeroDetailsExplainItem> lines{*this, "lines", 96};

  void BeginShow(const Args& args) override {
    ViewBase::BeginShow(args);
    sections->InitTabGroup({Lang::Heroinfo(195), Lang::Heroinfo(196), Lang::Heroinfo(197)}, 0);
    LoadViewEnd();
  }

 private:
  void OnSection(int section) {
    const auto rows = RowsOf(section + 1);
    lines.Show(static_cast<int>(rows.size()), [rows](HeroDetailsExplainItem& item, int i) {
      item.SetupData(*rows[static_cast<std::size_t>(i)]);
    });
  }
};
REGISTER_VIEW(HeroDetailsExplainPopView);
