#include "ui/battle/news_panel.h"

#include "base/messages/battleviewmsg.h"
#include "base/messages/triggermsg.h"
#include "battle/battle.h"
#include "battle/flow/battle_logic.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/heroicsoul.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "core/audio_mgr.h"
#include "engine/app.h"
#include "engine/ui/canvas.h"
#include "session/battle_manager.h"

REGISTER_COMPONENT(NewsPanel);

namespace {
bool IsBetweenRooms() {
  const Battle* battle = BattleManager::Instance().battle();
  return battle && PassageOf(*battle);
}
}  // namespace

void NewsPanel::OnCreate() {
  UiPart::OnCreate();
  home_ = line.GetObject().area.position.x;
  top_ = line.GetObject().area.position.y;
  line.Hide();
}

void NewsPanel::OnShowServantEffectMsg(const TriggerMsg::ShowServantEffect& message) {
  if (GetApp().preferences.GetInt("HideServantEffectSwitch", 1) <= 0) return;
  const auto servant = GetConfigDic<HeroicsoulData>().Find(message.servant);
  const auto skill = GetConfigDic<SpellData>().Find(message.skill);
  if (!servant) return;
  News news{.icon = std::string(servant->passivePicPath.empty() ? servant->transformHeadIcon : servant->passivePicPath),
            .title = std::string(Utility::GetLangValueByLine(servant->name)),
            .text = std::string(skill ? Utility::GetLangValueByLine(skill->nameTextPath) : "")};
  for (const std::string_view entry : TextList(Arg(HeroicSoulArg::kRarityBackgrounds))) {
    const auto [rarity, sprite] = CellFields<std::string_view, 2>(entry);
    if (Int(rarity) == servant->rarity) news.back = sprite;
  }
  for (const auto& [rarity, picture] : PairList(Arg(HeroicSoulArg::kRarityFrames))) {
    if (rarity == servant->rarity) news.quality = LangText{ConfigTypeEnum::Picturelang, picture}.Get();
  }
  Tell(std::move(news));
}

// Each is told once a battle.
void NewsPanel::OnShowRogueExtraBuffMsg(const BattleViewMsg::ShowRogueExtraBuff& message) {
  const Hero* hero = BattleManager::Instance().GetPlayer();
  const auto row = GetConfigDic<OtherbuffbasicData>().Find(message.buff);
  if (!hero || !row || !toldBuffs_.insert(row->id).second) return;
  Tell({.icon = std::string(row->icon),
        .title = Lang::BattlePve::UltimateSkillTitle,
        .text = std::string(Utility::GetLangValueByLine(row->name))});
}

void NewsPanel::TellLoot(const Item& item) {
  Tell({.icon = std::string(item.tplConfig->iconPath),
        .title = std::string(Utility::GetLangValueByLine(item.tplConfig->nameTextPath)),
        .text = "+" + std::to_string(item.num()),
        .seconds = 1.2f});
}

void NewsPanel::Tell(News news) {
  constexpr std::size_t kMost = 6;  // older ones are no news any more
  if (waiting_.size() == kMost) waiting_.pop_front();
  waiting_.push_back(std::move(news));
}

void NewsPanel::OnFrame() {
  constexpr float kWay = 520, kTip = 162;
  if (IsBetweenRooms()) {  // behind a cover, and old when it opens
    waiting_.clear();
    left_ = 0;
  }
  line.GetObject().area.position.y = top_ - (isBelowTip ? kTip : 0);
  left_ -= GetApp().clock.delta;
  if (left_ > 0) return;
  line.Show(!waiting_.empty());
  if (waiting_.empty()) return;
  const News news = std::move(waiting_.front());
  waiting_.pop_front();
  left_ = waiting_.empty() ? news.seconds : news.seconds / 2;
  icon.Set(GetApp().assets.LoadSprite(news.icon));
  back.Set(GetApp().assets.LoadSprite(news.back));
  quality.Show(!news.quality.empty());
  if (!news.quality.empty()) quality.Set(GetApp().assets.LoadSprite(news.quality));
  title.Set(news.title);
  text.Set(news.text);
  Object& object = line.GetObject();
  GetApp().tweens.KillAllOf(object);
  object.area.position.x = home_ - kWay;
  GetApp().tweens.Play(MoveXTo(object, object.LocalPosition().x + kWay, 0.3f).SetEase(Ease::OutQuint));
}
