#include "config/tables/heroicsoulspell.h"
#include "config/tables/otherbuffbasic.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/servant.h"
#include "core/common/screens/servantlookpicpopview.h"
#include "core/common/screens/servantskilltipsview.h"
#include "core/common/screens/servantstorypopview.h"
#include "core/common/screens/servanttipview.h"
#include "engine/app.h"
#include "ui/framework/text_effects.h"
#include "ui/servant/servant_panel.h"

// Explains a servant, also one that nobody owns yet.
class ServantTipView final : public View {
 public:
  PanelOf<ServantPanel> servant{*this, "servant"};
  Button close{*this, "close", &ServantTipView::HideView};
  Button lookPicture{*this, "lookPicture", " ", &ServantTipView::Show<Screens::ServantLookPicPopView>};
  Picture lookSign{*this, "lookPicture/sign", "Ui|search"};
  Button story{*this, "story", Lang::Servant::About, &ServantTipView::Show<Screens::ServantStoryPopView>};

  void BeginShow(const Args& args) override {
    const Screens::ServantTipView opened = args;
    servant_ = *opened.servant;
    servant->Show(servant_);
  }

 private:
  template <class Screen>
  void Show() {
    OpenScreen(Screen{.servant = &servant_});
  }

  ServantData servant_;
};
REGISTER_VIEW(ServantTipView);

// Explains a servant's skill, or a final one. Argument: the skill's row, or the number of the final one in the table
// otherBuffBasic.
class ServantSkillTipsView final : public View {
 public:
  Text title{*this, "title", Lang::Servant::SkillDetails};
  Button close{*this, "close", &ServantSkillTipsView::HideView};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};

  void OnCreate() override {
    View::OnCreate();
    FollowLinks(*info);
  }
  void BeginShow(const Args& args) override {
    const Screens::ServantSkillTipsView opened = args;
    if (!opened.spell) {
      const OtherbuffbasicData& row = *ConfigUtility::GetOtherbuffbasicData(opened.blessing);
      Explain(row.icon, std::string(Utility::GetLangValueByLine(row.name)), row.info);
    } else {
      const HeroicsoulspellData& row = *opened.spell;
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
