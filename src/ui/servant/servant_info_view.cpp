#include <optional>

#include "base/messages/servantviewmsg.h"
#include "config/arguments.h"
#include "config/cells.h"
#include "config/tables/guardianlevel.h"
#include "config/tables/heroicsoulgrade.h"
#include "config/tables/heroicsoullv.h"
#include "config/text_reference.h"
#include "config/texts/servant.h"
#include "core/audio_mgr.h"
#include "core/common/screens/servantbreakthroughview.h"
#include "core/common/screens/servantinfopopview.h"
#include "core/common/screens/servantlookpicpopview.h"
#include "core/common/screens/servantstorypopview.h"
#include "core/common/screens/servantupgradestarview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/commands/servant.h"
#include "net/messages/servant.pb.h"
#include "player/rules/servants.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"
#include "ui/parts/props_item.h"
#include "ui/parts/red_point.h"
#include "ui/rewards/reward_light.h"
#include "ui/servant/servant_panel.h"
#include "ui/servant/servant_parts.h"
#include "ui/shop/price.h"

// One of the player's servants, and all ways to make it stronger.
class ServantInfoPopView final : public View {
 public:
  PanelOf<ServantPanel> servant{*this, "servant"};
  Button back{*this, "back", &ServantInfoPopView::HideView};
  Button lookPicture{*this, "lookPicture", " ", &ServantInfoPopView::Show<Screens::ServantLookPicPopView>};
  Picture lookSign{*this, "lookPicture/sign", "Ui|search"};
  Button story{*this, "story", Lang::Servant::Story, &ServantInfoPopView::Show<Screens::ServantStoryPopView>};
  Button starUp{*this, "starUp", Lang::Servant::StarUp, &ServantInfoPopView::StarUp};
  RedPoint starMark{*this, "starUp/mark", [this] { return Own() && Servants::CanStarUp(*Own()); }};
  Button quick{*this, "quick", Lang::Servant::QuickLevelUp, &ServantInfoPopView::LevelUpQuickly};
  Button levelUp{*this, "levelUp", Lang::Servant::LevelUp, &ServantInfoPopView::LevelUp};
  Picture priceBack{*this, "levelUp/priceBack", "Ui|pill"};
  Picture priceIcon{*this, "levelUp/priceIcon"};
  Text price{*this, "levelUp/price"};
  Text cap{*this, "levelUp/cap"};
  Button gradeUp{*this, "gradeUp", Lang::Servant::GradeUpDeed,
                 &ServantInfoPopView::Show<Screens::ServantBreakThroughView>};
  Text topLevel{*this, "topLevel", Lang::Servant::TopLevel};

  On improved{*this, &ServantInfoPopView::OnImproved};

  void BeginShow(const Args& args) override {
    const Screens::ServantInfoPopView opened = args;
    servant_ = opened.servant ? opened.servant->tplId : 0;
  }
  void Renew() override;

 private:
  enum class Next { Level, Capped, Grade, Nothing };

  ServantData* Own() const { return Servants::Find(servant_); }
  Next NextStep() const;

  template <class Screen>
  void Show() {
    OpenScreen(Screen{.servant = Own()});
  }
  void OnImproved(const ServantViewMsg::PlayServantSkillEffect& message) { servant->Flash(message.skill); }
  void StarUp();

  void LevelUp();
  void LevelUpQuickly();
  void OnLevelUp();
  void OnLevelUpQuickly(const ServantQuickLevelUpResponse& reply);
  void Celebrate();

  int servant_ = 0;
  std::optional<Item> missing_;  // its tip looks at it
};
REGISTER_VIEW(ServantInfoPopView);

ServantInfoPopView::Next ServantInfoPopView::NextStep() const {
  const auto& grades = GetConfigDic<HeroicsoulgradeData>();
  const int level = static_cast<int>(Own()->level), grade = static_cast<int>(Own()->grade);
  const auto row = grades.Find(grade);
  if (!row || level >= row->gradeLimit) return grades.Find(grade + 1) ? Next::Grade : Next::Nothing;
  if (level >= Int(Arg(HeroicSoulArg::kMaxSoulLv))) return Next::Nothing;
  const auto guardian = ConfigUtility::GetGuardianlevelData(User().guardianData.guardianLevel);
  return level >= guardian->soulLv ? Next::Capped : Next::Level;
}

void ServantInfoPopView::Renew() {
  const ServantData* own = Own();
  if (!own) return HideViewSoon();
  servant->Show(*own);
  const Next next = NextStep();
  levelUp.Show(next == Next::Level || next == Next::Capped);
  for (Widget* part : std::initializer_list<Widget*>{&priceBack, &priceIcon, &price}) part->Show(next == Next::Level);
  cap.Set(next == Next::Capped ? Lang::Servant::Capped.Get() : std::string_view());
  gradeUp.Show(next == Next::Grade);
  topLevel.Show(next == Next::Nothing);
  quick.Show(Servants::CanLevelUp(*own));
  if (next != Next::Level) return;
  const auto row = ConfigUtility::GetHeroicsoullvData(static_cast<int>(own->level));
  ShowPrice(SingleItem(row->expCost), priceIcon, price, true);
}

void ServantInfoPopView::StarUp() {
  if (Own()->starLevel >= Int(Arg(HeroicSoulArg::kHeroicSoulStarMax))) {
    return ScreenManager::Instance().ShowTip(Lang::Servant::TopStar.Get());
  }
  Show<Screens::ServantUpgradeStarView>();
}

void ServantInfoPopView::LevelUp() {
  if (NextStep() == Next::Capped) return ScreenManager::Instance().ShowTip(Lang::Servant::CappedTip.Get());
  const ItemCount cost = SingleItem(ConfigUtility::GetHeroicsoullvData(static_cast<int>(Own()->level))->expCost);
  if (!User().items.Has(cost)) {
    ScreenManager::Instance().ShowTip(Lang::Servant::NotEnoughToLevelUp.Get());
    return ShowItemTip(missing_.emplace(cost.item, static_cast<std::uint64_t>(cost.count)));
  }
  ServantLevelUpRequest request;
  request.set_tplid(servant_);
  Send<ServantLevelUp>(std::move(request), &ServantInfoPopView::OnLevelUp);
}

void ServantInfoPopView::OnLevelUp() {
  if (ServantData* own = Own()) ++own->level;
  Celebrate();
}

void ServantInfoPopView::LevelUpQuickly() {
  ServantQuickLevelUpRequest request;
  request.set_tplid(servant_);
  Send<ServantQuickLevelUp>(std::move(request), &ServantInfoPopView::OnLevelUpQuickly);
}

void ServantInfoPopView::OnLevelUpQuickly(const ServantQuickLevelUpResponse& reply) {
  if (ServantData* own = Own()) own->level = reply.level();
  User().ShowAttackScoreUpdate();
  Celebrate();
}

void ServantInfoPopView::Celebrate() {
  TellServantChange(ServantAction::LevelUp);
  PopIn(servant->picture.GetObject());
  PopIn(servant->level.GetObject());
  AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/ui_Sound_ChipUp");
}
