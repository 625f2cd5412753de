#include <algorithm>

#include "config/tables/runelevel.h"
#include "config/texts/heroinfo.h"
#include "config/texts/parts.h"
#include "config/texts/weapontalent.h"
#include "core/audio_mgr.h"
#include "core/common/screens/herodetailsskillpopview.h"
#include "core/common/screens/runefurnaceview.h"
#include "core/common/screens/runehelppopview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/hero.h"
#include "net/messages/hero.pb.h"
#include "player/battle_player.h"
#include "player/rules/fight_value.h"
#include "player/user_info_manager.h"
#include "ui/hero/equip_slots.h"
#include "ui/hero/hero_tab.h"
#include "ui/parts/value_text.h"
#include "ui/weapon/rune_table.h"

// The rune boards of the hero's two weapons. Each drop is saved at once, and the board is shown anew behind it.
class RunePage final : public FigurePage {
 public:
  Tabs weapons{*this, "weapons", &RunePage::OnWeapon};
  Picture weapon{*this, "weapon"};
  Text powerName{*this, "powerName", Lang::HeroInfo::RuneScore};
  Text levelName{*this, "levelName", Lang::HeroInfo::RuneLevel};
  Text level{*this, "level"};
  ProgressBar progress{*this, "progress"};
  Text experience{*this, "experience"};
  Button help{*this, "help", " ", &RunePage::Explain};
  Picture helpSign{*this, "help/sign", "Ui|question"};
  Button effects{*this, "effects", Lang::HeroInfo::RuneTotalEffect, &RunePage::ShowEffects};
  Button reset{*this, "reset", Lang::WeaponTalent::ResetButton, &RunePage::AskToReset};
  Button furnace{*this, "Side/furnace", Lang::HeroInfo::RuneFurnace, &RunePage::OpenFurnace};
  PanelOf<RuneTable> table{*this, "table"};
  ValueText power{*this, "power"};  // its changes fly over the board

  void OnCreate() override;
  void InitPage() override;
  void Renew() override;

 private:
  static AvatarData& Hero() { return *User().playerInfo.selectAvatar(); }
  std::string& Cells() const { return weaponPos_ == 2 ? Hero().runeGridWeaponTwoStr : Hero().runeGridWeaponOneStr; }
  bool IsSet(const WeaponRuneData& rune) const { return rune.heroId == Hero().tplId && rune.weaponPos == weaponPos_; }

  void OnWeapon(int tab) {
    weaponPos_ = tab + 1;
    power.SetValue(Power());
    RenewSoon();
  }
  std::int64_t Power() const;
  void ShowLevel();

  void Put(std::uint64_t id, RuneCell cell);
  void TakeOff(std::uint64_t id);
  void SendBoard(std::uint64_t moved, const WeaponRuneData* place);
  void OnSet();
  void Open(RuneCell cell);
  void OnOpened() {}  // the reply has brought the hero's board; without a handler no refusal is told
  void AskToReset();
  void Reset();
  void OnReset();

  void Explain() { OpenScreen(Screens::RuneHelpPopView()); }
  void OpenFurnace() { OpenScreen(Screens::RuneFurnaceView()); }
  void ShowEffects() { OpenScreen(Screens::HeroDetailsSkillPopView{.hero = &Hero()}); }

  int weaponPos_ = 1;
  WeaponRuneData moved_;  // as it will be once the server agrees
};
REGISTER_COMPONENT(RunePage);
static const HeroTab runes(HeroTabType::Rune, &ClassOf<RunePage>);

void RunePage::OnCreate() {
  FigurePage::OnCreate();
  stage.Hide();  // the board has its place
  table->onPut = [this](std::uint64_t id, RuneCell cell) { Put(id, cell); };
  table->onTakeOff = [this](std::uint64_t id) { TakeOff(id); };
  table->onBack = [this] { RenewSoon(); };
  table->onOpen = [this](RuneCell cell) { Open(cell); };
}

void RunePage::InitPage() {
  std::vector<std::string> names{Lang::Parts::MainWeapon};
  if (User().runeModel->IsWeaponTwoUnlock(User().guardianData.guardianLevel))
    names.emplace_back(Lang::Parts::SecondWeapon);
  weapons->InitTabGroup(names, 0);
  for (int tab = 0; Tab* each = weapons->GetTab(tab); ++tab) each->GetObject().area.size = {246, 62};
}

// Of the runes of this weapon alone.
std::int64_t RunePage::Power() const {
  BattlePlayerData player = BattlePlayerOf(Hero());
  std::erase_if(player.weaponRuneDatas, [this](const auto& runes) { return runes.weaponPos != weaponPos_; });
  return FightValueOf(player).runes;
}

// Below the first level, and without any, it is level 0 and the bar is empty.
void RunePage::ShowLevel() {
  const int owned = Hero().GetRuneTotalExp();
  const auto threshold = [this](const RunelevelData& row) { return weaponPos_ == 2 ? row.runeExpII : row.runeExpI; };
  int reached = 0;
  for (const RunelevelData& row : GetConfigDic<RunelevelData>()) {
    if (threshold(row) > owned) break;
    reached = row.id;
  }
  const auto next = GetConfigDic<RunelevelData>().Find(std::min(reached + 1, User().runeModel->maxGridCount));
  const int needed = next ? threshold(*next) : 0;
  level.Set(std::to_string(reached));
  progress->SetValueQuietly(reached > 0 && needed > 0 ? static_cast<float>(owned) / static_cast<float>(needed) : 0);
  experience.Set(Format("{0}/{1}", owned, needed));
}

void RunePage::Renew() {
  for (int tab = 0; Tab* each = weapons->GetTab(tab); ++tab) {
    each->ShowRedPoint(User().runeModel->HasRuneRedState(tab + 1, User().playerInfo));
  }
  power.CountTo(Power());
  const Item* worn = WornAt(Hero(), EquipPos(weaponPos_));
  weapon.Show(worn && worn->tplConfig);
  if (weapon.Shown()) weapon.Set(GetApp().assets.LoadSprite(PictureOfWeapon(*worn->tplConfig)));
  const RuneDataModel& model = *User().runeModel;
  std::vector<RuneTable::Placed> placed;
  for (const WeaponRuneData& rune : User().playerInfo.ownWeaponRuneList) {
    if (IsSet(rune)) placed.push_back({rune.dataId, rune.tplId, {rune.xPos, rune.yPos}});
  }
  table->Show(RuneBoard(model.weaponRuneShape, Cells()), std::move(placed),
              OpenRuneCells(weaponPos_, Hero().GetRuneTotalExp()));
  ShowLevel();
}

// ----- What the player does

void RunePage::Put(std::uint64_t id, RuneCell cell) {
  moved_ = *std::ranges::find(User().playerInfo.ownWeaponRuneList, id, &WeaponRuneData::dataId);
  moved_.heroId = Hero().tplId;
  moved_.weaponPos = weaponPos_;
  moved_.xPos = cell.x;
  moved_.yPos = cell.y;
  SendBoard(id, &moved_);
}

void RunePage::TakeOff(std::uint64_t id) {
  moved_ = *std::ranges::find(User().playerInfo.ownWeaponRuneList, id, &WeaponRuneData::dataId);
  moved_.heroId = moved_.weaponPos = moved_.xPos = moved_.yPos = 0;
  SendBoard(id, nullptr);
}

// All that lies on the board from now on. After a refusal everything is back in its place.
void RunePage::SendBoard(std::uint64_t moved, const WeaponRuneData* place) {
  RuneGridSetRequest request;
  request.set_tplid(Hero().tplId);
  request.set_weapontype(weaponPos_);
  for (const WeaponRuneData& rune : User().playerInfo.ownWeaponRuneList) {
    if (IsSet(rune) && rune.dataId != moved) *request.add_runelist() = rune.GetServantRune();
  }
  if (place) *request.add_runelist() = place->GetServantRune();
  SendTelling<RuneGridSet>(std::move(request), &RunePage::OnSet, [this](bool isGranted) {
    if (!isGranted) RenewSoon();
  });
}

void RunePage::OnSet() {
  std::vector<WeaponRuneData>& owned = User().playerInfo.ownWeaponRuneList;
  const auto rune = std::ranges::find(owned, moved_.dataId, &WeaponRuneData::dataId);
  if (rune != owned.end()) *rune = moved_;
  if (moved_.weaponPos == 0) return;
  table->Flash(moved_.dataId);
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
}

void RunePage::Open(RuneCell cell) {
  RuneCellUnlockRequest request;
  request.set_tplid(Hero().tplId);
  request.set_weapontype(weaponPos_);
  request.set_posx(cell.x);
  request.set_posy(cell.y);
  Send<RuneCellUnlock>(std::move(request), &RunePage::OnOpened);
}

void RunePage::AskToReset() {
  ScreenManager::Instance().ShowDialog(Lang::HeroInfo::RuneResetConfirm.Get(), Bind<&RunePage::Reset>(this));
}

void RunePage::Reset() {
  RuneResetRequest request;
  request.set_tplid(Hero().tplId);
  request.set_weapontype(weaponPos_);
  Send<RuneReset>(std::move(request), &RunePage::OnReset);
}

void RunePage::OnReset() {
  for (WeaponRuneData& rune : User().playerInfo.ownWeaponRuneList) {
    if (IsSet(rune)) rune.heroId = rune.weaponPos = rune.xPos = rune.yPos = 0;
  }
}
