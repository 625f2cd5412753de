#include "config/tables/blessbuff.h"
#include "config/tables/spell.h"
#include "config/text_reference.h"
#include "config/texts/battlepve.h"
#include "core/common/screens/battlepveendview.h"
#include "core/common/screens/mapbuffpopview.h"
#include "engine/app.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/models/trial_info.h"
#include "session/battle_manager.h"
#include "ui/framework/back_button.h"
#include "ui/framework/view.h"
#include "ui/parts/card_choice.h"

// A victory in the main trial offers a blessing that lasts for all of it. Then comes the result. The offer stands in
// BattleManager::result.
class BattleBuffSelectPopView final : public View {
 public:
  PanelOf<CardChoice> cards{*this, "cards"};
  Text title{*this, "title", Lang::BattlePve::ChooseBlessingTitle};
  Text hint{*this, "hint", Lang::BattlePve::ChooseBlessingTip};
  Button held{*this, "held", " ", &BattleBuffSelectPopView::ShowHeld};  // those of the victories before
  Button skip{*this, "skip", " ", &BattleBuffSelectPopView::Skip};

  BattleBuffSelectPopView() { backdrop = Backdrop::World; }

  void BeginShow(const Args&) override {
    GetObject().GetOrAdd<UiBackButtonNode>().canBeClose = false;  // one has to choose
    buffs_ = BattleManager::Instance().result.winBuffIds;
    skip.Show(buffs_.empty());
    skip.SetText(Lang::BattlePve::ConfirmChoice.Get());
    held.Show(Trial());
    if (Trial()) held.SetText(Format("{0}  {1}", Lang::BattlePve::OwnedBlessings.Get(), Trial()->buffIds.size()));
    Deal();
  }

  void HideView() override {
    View::HideView();
    OpenScreen(Screens::BattlePveEndView{.hasWon = BattleManager::Instance().result.hasWin});
  }

 private:
  static TrialStruct* Trial() {
    const BattleData& fought = BattleManager::Instance().battleRecord().setup.data;
    return OwnTrials().GetTrialStruct(TrialType(fought.trialType), fought.trialTplId);
  }
  void ShowHeld() {
    const auto* blessings = &Trial()->buffIds;
    OpenScreen(Screens::MapBuffPopView{.buffs = blessings});
  }

  void Deal() {
    std::vector<ChoiceCard> shown;
    for (const std::uint32_t id : buffs_) {
      const auto row = GetConfigDic<BlessbuffData>().Find(int(id));
      const auto spell = GetConfigDic<SpellData>().Find(row ? row->spellId : 0);
      shown.push_back({.icon = std::string(spell ? spell->iconPath : ""),
                       .name = std::string(spell ? Utility::GetLangValueByLine(spell->nameTextPath) : ""),
                       .text = std::string(spell ? Utility::GetLangValueByLine(spell->infoTextPath) : ""),
                       .frame = std::string(row ? row->bigBg : "")});
    }
    cards->onChosen = [this](int card) { Choose(buffs_[card]); };
    cards->Show(std::move(shown), [this] { return GetApp().renderer.ScreenSize() / 2; });
  }

  void Skip() { buffs_.empty() ? Choose(0) : HideView(); }

  // Once more, or without: the offer may be gone for good.
  void OnRefused() {
    GetObject().GetOrAdd<UiBackButtonNode>().canBeClose = true;
    skip.SetText(Lang::BattlePve::EndBattle.Get());
    skip.Show();
    Deal();
  }

  void Choose(std::uint32_t buff) {
    const BattleData& fought = BattleManager::Instance().battleRecord().setup.data;
    chosen_ = buff;
    MainTrialChooseWinBuffRequest request;
    request.set_buffid(buff);
    request.set_type(std::uint32_t(fought.trialType));
    request.set_subtype(std::uint32_t(fought.trialTplId));
    SendTelling<MainTrialChooseWinBuff>(std::move(request), &BattleBuffSelectPopView::OnTaken, [this](bool isTaken) {
      if (!isTaken) OnRefused();
    });
  }

  void OnTaken() {
    if (TrialStruct* trial = Trial()) trial->buffIds.push_back(int(chosen_));
    HideView();
  }

  std::vector<std::uint32_t> buffs_;
  std::uint32_t chosen_ = 0;
};
REGISTER_VIEW(BattleBuffSelectPopView);
