#include <algorithm>
#include <cmath>

#include "base/messages/lobbyviewmsg.h"
#include "config/cells.h"
#include "config/enums/attrtype.h"
#include "config/rules/servant_rows.h"
#include "config/tables/heroattrpanel.h"
#include "config/tables/soulhostels.h"
#include "config/text_reference.h"
#include "config/texts/lobby.h"
#include "config/texts/soulhostels.h"
#include "core/audio_mgr.h"
#include "core/common/screens/servanthostelslevelupview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/servant.h"
#include "net/messages/servant.pb.h"
#include "player/growth.h"
#include "player/rules/servants.h"
#include "player/user_info_manager.h"
#include "ui/parts/help_view.h"
#include "ui/parts/page.h"
#include "ui/rewards/reward_light.h"
#include "ui/servant/servant_parts.h"

// The lodges of the servants: each level makes all heroes stronger.

namespace {
struct Bonus {
  int attack = 0;
  float rate = 0;  // per cent

  std::string Text() const {
    const auto* row = ServantRows::First<HeroattrpanelData>(
        [](const auto& each) { return each.attrName == static_cast<int>(AttrType::AT_ATK_MAX); });
    const std::string_view name = row ? Utility::GetLangValueByLine(row->attrLang) : std::string_view();
    return Format("{0} +{1}   {0} +{2}%", name, attack, std::round(rate * 100) / 100);
  }
};

Bonus BonusOf(int hostel, int level) {
  const SoulhostelslevelData* row = ServantRows::HostelLevel(hostel, level);
  return row ? Bonus{row->showAtk, row->showAtkRate} : Bonus();
}

// Who moves in first.
std::string Awaited(int hostel) {
  const SoulhostelslevelData* row = ServantRows::HostelLevel(hostel, 0);
  std::string names;
  for (const auto& [servant, stars] : PairList(row ? row->needSoul : std::string_view())) {
    if (!names.empty()) names += ", ";
    names += Utility::GetLangValueByLine(ConfigUtility::GetHeroicsoulData(servant)->name);
  }
  return Format(Lang::SoulHostels::WaitsFor.Get(), names);
}

void ShowRoom(Picture& room, int hostel) {
  const SoulhostelslevelData* row = ServantRows::HostelLevel(hostel, Servants::HostelLevel(hostel));
  room.Set(room.GetObject().GetApp().assets.LoadSprite(row ? row->roomPic : std::string_view()));
}
}  // namespace

class ServantHostelNode final : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|glass"};
  Picture room{*this, "room"};
  Text name{*this, "name"};
  Text level{*this, "level"};
  Text bonus{*this, "bonus"};
  Button levelUp{*this, "levelUp", Lang::SoulHostels::LevelUp, &ServantHostelNode::LevelUp};
  Picture mark{*this, "levelUp/mark", "Ui|dot"};

  int tplId = 0;

  void Show(const SoulhostelsData& hostel, bool isNext) {
    tplId = hostel.id;
    const int reached = Servants::HostelLevel(tplId);
    ShowRoom(room, tplId);
    name.Set(Utility::GetLangValueByLine(hostel.name));
    level.Set("Lv." + std::to_string(reached));
    bonus.Set(reached == 0 ? Awaited(tplId) : BonusOf(tplId, reached).Text());
    mark.Show(Servants::CanHostelRise(hostel));
    Kit::SetLook(*levelUp, isNext ? Kit::Look::Accent : Kit::Look::Normal);
  }

 private:
  void LevelUp() {
    const bool isFull = Servants::HostelLevel(tplId) >= ConfigUtility::GetSoulhostelsData(tplId)->maxLv;
    if (isFull) return ScreenManager::Instance().ShowTip(Lang::SoulHostels::TopLevelTip.Get());
    OpenScreen(Screens::ServantHostelsLevelUpView{.hostel = tplId});
  }
};
REGISTER_COMPONENT(ServantHostelNode);

class ServantHostelView final : public View {
 public:
  Text heading{*this, "heading", Lang::Lobby::ServantLodge};
  Button back{*this, "back", &ServantHostelView::HideView};
  HelpButton help{*this, "help", Lang::SoulHostels::HelpContent, Lang::SoulHostels::HelpTitle};
  Picture bar{*this, "bar", "Ui|glass"};
  Text bonusTitle{*this, "bar/title", Lang::SoulHostels::BonusTitle};
  Text bonus{*this, "bar/bonus"};
  GridList<ServantHostelNode> hostels{*this, "hostels", {760, 700}, 40};

  On raised{*this, &ServantHostelView::OnRaised};

  ServantHostelView() { backdrop = Backdrop::Room; }

  void OnCreate() override {
    View::OnCreate();
    hostels.growth = 1.3f;
  }
  void BeginShow(const Args&) override { hasRisen_ = false; }
  void Renew() override;

  // The hero in the hall takes over what has changed.
  void HideView() override {
    View::HideView();
    if (hasRisen_) Tell(LobbyViewMsg::SoulAttrChange());
  }

 private:
  void OnRaised(const LobbyViewMsg::SoulHostelUp& message) {
    hasRisen_ = true;
    for (ServantHostelNode* node : hostels.GetObject().GetInChildren<ServantHostelNode>()) {
      if (node->tplId == message.hostel) PopIn(node->room.GetObject());
    }
  }

  bool hasRisen_ = false;
};
REGISTER_VIEW(ServantHostelView);

void ServantHostelView::Renew() {
  std::vector<const SoulhostelsData*> rows;
  Bonus sum;
  for (const SoulhostelsData& row : GetConfigDic<SoulhostelsData>()) {
    if (row.id < 1 || !row.isOn) continue;
    rows.push_back(&row);
    const Bonus own = BonusOf(row.id, Servants::HostelLevel(row.id));
    sum = {sum.attack + own.attack, sum.rate + own.rate};
  }
  bonus.Set(sum.Text());
  const auto next = std::ranges::find_if(rows, [](const auto* row) { return Servants::CanHostelRise(*row); });
  hostels.Renew(static_cast<int>(rows.size()),
                [rows, next = next - rows.begin()](ServantHostelNode& node, int i) { node.Show(*rows[i], i == next); });
}

// The next level of a lodge, and who has to live there.
class ServantHostelsLevelUpView final : public View {
 public:
  Text title{*this, "title", Lang::SoulHostels::LevelUpTitle};
  Button back{*this, "back", &ServantHostelsLevelUpView::HideView};
  Picture room{*this, "room"};
  Text name{*this, "name"};
  Text now{*this, "now"};
  Text nowBonus{*this, "nowBonus"};
  Picture arrow{*this, "arrow", "Ui|down"};
  Text next{*this, "next"};
  Text nextBonus{*this, "nextBonus"};
  Text needsTitle{*this, "needsTitle", Lang::SoulHostels::ConditionTitle};
  GridList<ServantHead> needs{*this, "needs", {210, 250}, 20};
  Button levelUp{*this, "levelUp", Lang::SoulHostels::LevelUp, &ServantHostelsLevelUpView::LevelUp};

  void BeginShow(const Args& args) override {
    const Screens::ServantHostelsLevelUpView opened = args;
    hostel_ = opened.hostel;
  }
  void Renew() override;

 private:
  const SoulhostelsData& Row() const { return *ConfigUtility::GetSoulhostelsData(hostel_); }

  void LevelUp() {
    if (!Servants::CanHostelRise(Row()))
      return ScreenManager::Instance().ShowTip(Lang::SoulHostels::ConditionTip.Get());
    ServantHostelsLevelUpRequest request;
    request.set_tplid(hostel_);
    Send<ServantHostelsLevelUp>(std::move(request), &ServantHostelsLevelUpView::OnLevelUp);
  }
  void OnLevelUp() {
    SoulHostels::RaiseLevel(User().playerInfo.hostelDatas, hostel_);
    User().ShowAttackScoreUpdate();
    HideView();
    AudioMgr::Instance().PlaySoundClip("Common/Music/Ui/Upgrade");
    Tell(LobbyViewMsg::SoulHostelUp{.hostel = hostel_});
  }

  int hostel_ = 0;
};
REGISTER_VIEW(ServantHostelsLevelUpView);

void ServantHostelsLevelUpView::Renew() {
  if (!hostel_) return HideViewSoon();
  const int level = Servants::HostelLevel(hostel_);
  const bool hasNext = level < Row().maxLv;
  ShowRoom(room, hostel_);
  name.Set(Utility::GetLangValueByLine(Row().name));
  now.Set("Lv." + std::to_string(level));
  nowBonus.Set(BonusOf(hostel_, level).Text());
  arrow.Show(hasNext);
  levelUp.Show(hasNext);
  Kit::SetLook(*levelUp, Servants::CanHostelRise(Row()) ? Kit::Look::Accent : Kit::Look::Normal);
  next.Set(hasNext ? "Lv." + std::to_string(level + 1) : "");
  nextBonus.Set(hasNext ? BonusOf(hostel_, level + 1).Text() : "");
  std::vector<std::array<int, 2>> wanted;
  const SoulhostelslevelData* row = hasNext ? ServantRows::HostelLevel(hostel_, level) : nullptr;
  for (const auto& need : PairList(row ? row->needSoul : std::string_view())) wanted.push_back(need);
  needs.centred = true;
  needs.Renew(static_cast<int>(wanted.size()), [wanted](ServantHead& head, int i) {
    const auto& [servant, stars] = wanted[i];
    head.ShowNeed(*ConfigUtility::GetHeroicsoulData(servant), stars);
  });
}
