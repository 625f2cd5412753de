#pragma once
#include "ui/framework/view.h"

// The developers' side of a battle without rules (session/battle_sandbox.h): what comes into the room, and the keys
//   G H      the hero's first and second skill     B   the first one
//   J C      takes the servant's form, or its own  K L reloads, L at once
//   Q E R T Y U                                    the first monster's first to sixth skill
// Letters that are typed into a field do nothing else.
class SandboxPanel final : public UiPart {
 public:
  TextField monster{*this, "monster", "Monster"};
  TextField count{*this, "count", "Count"};
  Button createMonster{*this, "createMonster", "Create", &SandboxPanel::CreateMonsters};
  TextField item{*this, "item", "Weapon"};
  Button changeWeapon{*this, "changeWeapon", "Take", &SandboxPanel::ChangeWeapon};
  TextField servant{*this, "servant", "Servant"};
  Button addServant{*this, "addServant", "Add", &SandboxPanel::AddServant};
  TextField skill{*this, "skill", "Skill or blessing"};
  Button addSkill{*this, "addSkill", "Add", &SandboxPanel::AddSkill};
  Text told{*this, "told"};  // what players read about the last of these
  TextField room{*this, "room", "Room"};
  Button buildRoom{*this, "buildRoom", "Build", &SandboxPanel::BuildRoom};
  Toggle act{*this, "act", "Monsters act", &SandboxPanel::SetMonstersAct};
  Toggle hurt{*this, "hurt", "Hero can be hurt", &SandboxPanel::SetCanBeHurt};

  void OnStart() override;
  void OnFrame() override;

 private:
  template <class Row>
  void Tell(int id);
  void CreateMonsters();
  void ChangeWeapon();
  void AddServant();
  void AddSkill();
  void BuildRoom();
  void SetMonstersAct(bool doAct);
  void SetCanBeHurt(bool canBeHurt);
};
