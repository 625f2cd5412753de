#include "ui/battle/sandbox_panel.h"

#include "config/tables/item.h"
#include "config/tables/monster.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "engine/app.h"
#include "session/battle_manager.h"
#include "session/battle_sandbox.h"

REGISTER_COMPONENT(SandboxPanel);

namespace {
BattleSandbox* Sandbox() { return BattleManager::Instance().sandbox(); }
int Typed(const TextField& field) { return ToInt(field->Value()); }
}  // namespace

void SandboxPanel::OnStart() {
  act->SetOnQuietly(true);
  hurt->SetOnQuietly(true);
}

void SandboxPanel::OnFrame() {
  BattleSandbox* sandbox = Sandbox();
  const Input& input = GetApp().input;
  if (!sandbox || GetApp().interface.focus) return;
  if (input.WasPressed('G') || input.WasPressed('B')) sandbox->CastSkill(0);
  if (input.WasPressed('H')) sandbox->CastSkill(1);
  if (input.WasPressed('J') || input.WasPressed('C')) sandbox->Transform();
  if (input.WasPressed('K')) sandbox->Reload(false);
  if (input.WasPressed('L')) sandbox->Reload(true);
  int place = 0;
  for (const char key : {'Q', 'E', 'R', 'T', 'Y', 'U'}) {
    if (input.WasPressed(key)) sandbox->CastMonsterSkill(place);
    ++place;
  }
}

void SandboxPanel::CreateMonsters() {
  if (Sandbox()) Sandbox()->CreateMonsters(Typed(monster), count->Value().empty() ? 1 : Typed(count));
  Tell<MonsterData>(Typed(monster));
}
void SandboxPanel::ChangeWeapon() {
  if (Sandbox()) Sandbox()->ChangeWeapon(Typed(item));
  Tell<ItemData>(Typed(item));
}
void SandboxPanel::AddSkill() {
  if (Sandbox()) Sandbox()->AddSkill(Typed(skill));
  Tell<SpellData>(Typed(skill));
}
template <class Row>
void SandboxPanel::Tell(int id) {
  const auto row = GetConfigDic<Row>().Find(id);
  told.Set(row ? Utility::GetLangValueByLine(row->infoTextPath) : std::string_view());
}
void SandboxPanel::AddServant() {
  if (Sandbox()) Sandbox()->AddServant(Typed(servant));
}
void SandboxPanel::SetMonstersAct(bool doAct) {
  if (Sandbox()) Sandbox()->SetMonstersAct(doAct);
}
void SandboxPanel::SetCanBeHurt(bool canBeHurt) {
  if (Sandbox()) Sandbox()->SetCanBeHurt(canBeHurt);
}

// The battle begins anew there, with the same hero.
void SandboxPanel::BuildRoom() {
  BattleManager& battles = BattleManager::Instance();
  if (!Sandbox() || Typed(room) == battles.battle()->data.battleId) return;
  BattleSetup setup = battles.battleRecord().setup;
  setup.data.curPlayers = battles.battle()->data.curPlayers;
  setup.data.battleId = Typed(room);
  battles.StartBattle(std::move(setup));
}
