#include "ui/hero/worn_hero.h"

#include "config/texts/heroinfo.h"
#include "engine/app.h"
#include "player/battle_player.h"
#include "ui/parts/hero_values.h"

void HeroValuePlate::Name(std::string_view sprite, LangText text) {
  icon.Set(GetApp().assets.LoadSprite(sprite));
  name.Set(text.Get());
}

void WornHero::OnCreate() {
  UiPart::OnCreate();
  slots_ = &slotsRoot.GetObject().Add<EquipSlots>();
  for (auto* plate : {&attack, &critRate, &health, &defence}) plate->Show();
  attack->Name("Ui|sword", Lang::HeroInfo::Attack);
  critRate->Name("Ui|star", Lang::HeroInfo::CritRate);
  health->Name("Ui|heart", Lang::HeroInfo::Health);
  defence->Name("Ui|shield", Lang::HeroInfo::Defence);
  critRate->value.unit = "%";
}

void WornHero::StandOn(PageStage& stage) { model_ = &stage.Figure().NewChild("Hero").Add<HeroModel>(); }

void WornHero::Begin(const AvatarData& hero, Power power) {
  shown_ = power;
  powerName.Set((power == Power::kGear ? Lang::HeroInfo::GearScore : Lang::HeroInfo::TotalScore).Get());
  ShowValues(hero, false);
}

void WornHero::Show(const AvatarData& hero, bool marksBetter) {
  slots_->Show(hero, marksBetter);
  model_->Show(hero);
  model_->ShowSeries(BattlePlayerOf(hero).servantDatas);
  ShowValues(hero, true);
}

void WornHero::ShowValues(const AvatarData& hero, bool counts) {
  const HeroValues values(hero);
  const std::pair<ValueText*, std::int64_t> all[] = {{&power, shown_ == Power::kGear ? values.gearPower : values.power},
                                                     {&attack->value, values.attack},
                                                     {&critRate->value, values.critRate},
                                                     {&health->value, values.health},
                                                     {&defence->value, values.defence}};
  for (const auto& [text, value] : all) counts ? text->CountTo(value) : text->SetValue(value);
}

REGISTER_COMPONENT(HeroValuePlate);
REGISTER_COMPONENT(WornHero);
