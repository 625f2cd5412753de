#include "config/tables/heroicsoulspell.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/servant.h"
#include "engine/app.h"
#include "ui/framework/text_effects.h"
#include "ui/servant/servant_panel.h"

// Explains a servant, also one that nobody owns yet. Argument: the ServantData.
class ServantTipView final : public View<ViewType::ServantTipView> {
 public:
  PanelOf<ServantPanel> servant{*this, "servant"};
  Button close{*this, "close", &ServantTipView::HideView};
  Button lookPicture{*this, "lookPicture", " ", &ServantTipView::Show<ViewType::ServantLookPicPopView>};
  Picture lookSign{*this, "lookPicture/sign", "Ui|search"};
  Button story{*this, "story", Lang::Servant::About, &ServantTipView::Show<ViewType::ServantStoryPopView>};

  void BeginShow(const Args& args) override {
    if (args.empty()) return;
    servant_ = *args[0].As<ServantData*>();
    servant->Show(servant_);
  }

 private:
  template <ViewType kView>
  void Show() {
    OpenScreen(kView, &servant_);
  }

  ServantData servant_;
};
REGISTER_VIEW(ServantTipView);

// Explains a servant's skill, or a final one. Argument: the skill's row, or the number of the final one in the table
// otherBuffBasic.
class ServantSkillTipsView final : public View<ViewType::ServantSkillTipsView> {
 public:
  Text title{*this, "title", Lang::Servant::SkillDetails};
  Button close{*this, "close", &ServantSkillTipsView::HideView};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};

  void OnCreate() override {
    ViewBase::OnCreate();
    FollowLinks(*info);
  }
  void BeginShow(const Args& args) override {
    if (args.empty()) return;
    if (args[0].Is<std::int64_t>()) {
      const OtherbuffbasicData& row = *ConfigUtility::GetOtherbuffbasicData(args[0].As<int>());
      Explain(row.icon, std::string(Utility::GetLangValueByLine(row.name)), row.info);
    } else {
      const HeroicsoulspellData& row = *args[0].As<const HeroicsoulspellData*>();
      const SpellData& spell = *ConfigUtility::GetSpellData(row.spellId);
      Explain(spell.iconPath,
              Format(Lang::Servant::SkillLevel.Get(), Utility::GetLangValueByLine(spell.nameTextPath), row.spellLevel),
              spell.infoTextPath);
    }
  }

 private:
  void Explain(std::string_view sprite, const std::string& what, std::string_view text) {
    icon.Set(GetApp().assets.LoadSprite(sprite));
    name.Set(what);
    info.Set(Utility::GetLangValueByLine(text));
  }
};
REGISTER_VIEW(ServantSkillTipsView);
