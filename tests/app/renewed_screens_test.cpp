// The player's state changes below each screen, and the screen then shows what it would show if it were opened anew.

#include <gmock/gmock.h>

#include <set>
#include <span>

#include "base/log.h"
#include "core/common/time_manager.h"
#include "core/common/view_type.h"
#include "hall_world.h"
#include "player/models/task_model.h"

namespace {
// Here something is chosen, which stays as it was; opened anew, they suggest something else.
constexpr std::string_view kKeepsChoice[] = {"CurrencyExchangeView", "SpaceTowerMainView", "VipView"};
// They show what they were opened with: a servant of anybody's, and what a rise has brought.
constexpr std::string_view kTellsOfAMoment[] = {"ServantDetailView", "ServantTipView", "ProtectorLevelUpView"};
// These close, or change what they show, while nobody touches them; DeleteCancelPopView even logs the player out.
constexpr std::string_view kGoesOnByItself[] = {
    "BattleCGView",       "DeleteCancelPopView",    "GrowthAbilityTipView", "GrowthAttackScoreTipView",
    "GuardianExpPopView", "RogueBuffSelectPopView", "RogueLoadingView",     "ThemeRaceBuffPveView",
    "WebShowPopView"};

constexpr std::size_t kShares = 4;

// Most of what a player has, in other numbers; the last ones of some lists are gone.
Player OtherState(Player player) {
  for (Messages::Item& item : *player.mutable_itemlist()) item.set_count(item.count() > 3 ? 3 : item.count() + 1);
  for (Messages::EquipItem& piece : *player.mutable_equipitemlist()) {
    piece.set_starlevel(piece.starlevel() + 1);
    piece.set_level(piece.level() + 1);
    piece.set_islock(!piece.islock());
  }
  player.mutable_equipitemlist()->RemoveLast();
  player.mutable_skillbooklist()->RemoveLast();
  if (!player.runelist().empty()) player.mutable_runelist()->RemoveLast();
  for (Messages::Hero& hero : *player.mutable_herolist()) {
    for (Messages::EquipPos& slot : *hero.mutable_equipposlist()) slot.set_level(slot.level() + 1);
    hero.set_weapontalentlevel(hero.weapontalentlevel() + 1);
  }
  for (Messages::GuardianLevelTask& task : *player.mutable_guardianleveltasklist())
    task.set_curcount(task.curcount() + 1);
  player.set_guardianlevel(player.guardianlevel() - 1);
  for (char& tip : *player.mutable_tips()) tip = !tip;
  player.set_viplevel(player.viplevel() + 1);
  return player;
}

bool IsOneOf(std::span<const std::string_view> names, std::string_view name) {
  return std::ranges::find(names, name) != names.end();
}

// One more in each list of a reply, of a row that the client's tables don't have.
void AddUnknownRows(google::protobuf::Message& message) {
  using google::protobuf::FieldDescriptor;
  constexpr std::uint32_t kUnknown = 987654321;
  const google::protobuf::Reflection& fields = *message.GetReflection();
  for (int i = 0; i < message.GetDescriptor()->field_count(); ++i) {
    const FieldDescriptor* field = message.GetDescriptor()->field(i);
    const bool isMessage = field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE;
    if (!field->is_repeated()) {
      if (isMessage && fields.HasField(message, field)) AddUnknownRows(*fields.MutableMessage(&message, field));
    } else if (field->cpp_type() == FieldDescriptor::CPPTYPE_UINT32) {
      fields.AddUInt32(&message, field, kUnknown);
    } else if (field->cpp_type() == FieldDescriptor::CPPTYPE_INT32) {
      fields.AddInt32(&message, field, int(kUnknown));
    } else if (isMessage) {
      const int count = fields.FieldSize(message, field);
      for (int k = 0; k < count; ++k) AddUnknownRows(*fields.MutableRepeatedMessage(&message, field, k));
      for (const char* name : {"tplId", "taskId", "buffId", "eventId", "mapId", "buildId", "shopItemId", "groupId"}) {
        const FieldDescriptor* id = field->message_type()->FindFieldByName(name);
        if (!id || id->is_repeated()) continue;
        google::protobuf::Message& row = *fields.AddMessage(&message, field);
        if (count > 0) row.CopyFrom(fields.GetRepeatedMessage(message, field, count - 1));
        const bool isSigned = id->cpp_type() == FieldDescriptor::CPPTYPE_INT32;
        isSigned ? row.GetReflection()->SetInt32(&row, id, int(kUnknown))
                 : row.GetReflection()->SetUInt32(&row, id, kUnknown);
        break;
      }
    }
  }
}

class RenewedScreensTest : public testing::TestWithParam<std::size_t>, protected HallWorld {
 protected:
  using Sight = std::multiset<std::string>;
  static constexpr const char* kClosed = "it is closed";

  RenewedScreensTest() : HallWorld(Screen::None, "Veteran") {
    LeadGuild();
    Play("wait 200");  // the first lines of the chat are there
    const std::uint64_t id = User().playerInfo.id;
    states_[0] = *Players(folder / "players").Find(id);
    states_[1] = OtherState(states_[0]);
    // Both clocks stand still, or each count-down would differ.
    TimeManager& time = TimeManager::Instance();
    const auto now = static_cast<std::uint32_t>(time.GetCurrentTime());
    games.SetClock([now] { return now; });
    time.stopwatch = [] { return 0.0; };
    time.ResetSystemTime(now, time.timeZone, time.serverStartTimeZone);
  }
  ~RenewedScreensTest() override { TimeManager::Instance().stopwatch = {}; }

  static std::vector<ScreenInfo> OwnShare() {
    const std::size_t all = std::size(kScreens), first = all * GetParam() / kShares;
    std::vector<ScreenInfo> share;
    for (const ScreenInfo& screen : std::span(kScreens).subspan(first, all * (GetParam() + 1) / kShares - first)) {
      const bool isMade = !screen.view.empty() && ComponentClass::Named(screen.view);
      if (isMade && !IsOneOf(kGoesOnByItself, screen.view)) share.push_back(screen);
    }
    return share;
  }

  void ChangeState() {
    Messages::PlayerAttrUpdate update;
    WriteChanges(states_[state_], states_[1 - state_], update);
    state_ = 1 - state_;
    ChangeWhatRepliesTell(state_ == 1 ? 1 : -1);
    User().SynchronizationServerData(update);
  }

  // No update has these: the handler of the player's own act writes them down.
  static void ChangeWhatRepliesTell(int by) {
    PlayerInfo& player = User().playerInfo;
    const auto change = [by](auto& number) {
      number = static_cast<std::remove_reference_t<decltype(number)>>(number + by);
    };
    for (ServantData& servant : player.ownServantList) change(servant.level);
    for (WeaponPartsData& part : player.ownWeaponPartsList) change(part.starLevel);
    for (HostelData& hostel : player.hostelDatas) change(hostel.level);
    for (WeaponTalentInfo& talent : player.selectAvatar()->weaponTalentInfos) change(talent.talentLv);
    for (TaskInfoData& task : OwnTasks()[TaskFamily::MainRogue]) change(task.taskProgress);
  }

  // All texts and pictures that are to be seen, once it has come to rest.
  Sight Look(ViewType type) {
    for (int i = 0; i < 15; ++i) app.Step(0.1f);
    const View* view = app.scenes.FindComponent<ViewManager>()->GetView(type);
    if (!view) return {kClosed};
    Sight seen;
    for (const Graphic* each : view->GetObject().GetInChildren<Graphic>()) {
      const auto* text = dynamic_cast<const TextWidget*>(each);
      const auto* image = dynamic_cast<const ImageWidget*>(each);
      const std::string& name = each->GetObject().name;
      if (name == "Eyes" || name == "Spark" || name == "Shine" || name == "ping" || name == "time" ||
          name == "Difference")
        continue;  // they come and go
      std::string what = text ? text->text : image ? image->sprite.name : std::string();
      if (what.empty()) continue;
      if (text) what += Format(" ({0:F1} {1:F1} {2:F1})", text->color.r, text->color.g, text->color.b);
      seen.insert(each->GetObject().Path() + ": " + what);
    }
    return seen;
  }

  static std::string Difference(const Sight& a, const Sight& b) {
    std::string text;
    std::vector<std::string> only;
    std::ranges::set_difference(a, b, std::back_inserter(only));
    for (std::size_t i = 0; i < only.size() && i < 8; ++i) text += "\n    " + only[i];
    return text;
  }

 private:
  Player states_[2];
  int state_ = 0;
};

INSTANTIATE_TEST_SUITE_P(All, RenewedScreensTest, testing::Range(std::size_t{0}, kShares));

TEST_P(RenewedScreensTest, ShowWhatTheStateSaysNow) {
  for (const ScreenInfo& screen : OwnShare()) {
    if (IsOneOf(kKeepsChoice, screen.view) || IsOneOf(kTellsOfAMoment, screen.view)) continue;
    for (int i = 0; i < 2; ++i) {
      Open(screen.type);
      const Sight before = Look(screen.type);
      const Sight untouched = Look(screen.type);
      EXPECT_TRUE(before != Sight{kClosed} && before == untouched)
          << screen.view << " goes on by itself" << Difference(before, untouched) << "\n  to"
          << Difference(untouched, before);
      ChangeState();
      const Sight renewed = Look(screen.type);
      CloseAll();
      Open(screen.type);
      Look(screen.type);
      const Sight opened = Look(screen.type);
      CloseAll();
      EXPECT_TRUE(renewed == opened) << screen.view << " still shows" << Difference(renewed, opened) << "\n  and not"
                                     << Difference(opened, renewed);
    }
    ForgetScreens();
  }
}

// Whoever stays logged in while the server gets new data sees all else as before.
TEST_P(RenewedScreensTest, MissNothingWhereTheServerKnowsMore) {
  for (const ScreenInfo& screen : OwnShare()) {
    const auto look = [&] {
      Open(screen.type);
      const Sight seen = Look(screen.type);
      CloseAll();
      return seen;
    };
    const Sight before = look();
    games.SetStandIn([](std::string_view, google::protobuf::Message& reply, const auto& perform) {
      const ErrorCodeEnum result = perform();
      if (result == SUCCESSED) AddUnknownRows(reply);
      return result;
    });
    const Sight now = look();
    games.SetStandIn({});
    EXPECT_TRUE(std::ranges::includes(now, before))
        << screen.view << " lacks" << Difference(before, now) << "\n  and has" << Difference(now, before);
    ForgetScreens();
  }
}

// Who types, scrolls or reads meanwhile notices nothing.
TEST_P(RenewedScreensTest, LeaveAloneWhatThePlayerDoes) {
  for (const ScreenInfo& screen : OwnShare()) {
    Open(screen.type);
    Look(screen.type);
    const View* view = app.scenes.FindComponent<ViewManager>()->GetView(screen.type);
    EXPECT_TRUE(view) << screen.view << " is closed";
    const auto all = [&]<class T>(T*) { return view ? view->GetObject().GetInChildren<T>() : std::vector<T*>(); };
    std::vector<Weak<TextFieldWidget>> fields;
    for (TextFieldWidget* field : all((TextFieldWidget*)nullptr)) {
      field->SetValue("Ann");
      fields.emplace_back(field);
    }
    struct Scrolled {
      Weak<ListWidget> list;
      Vec2f place;
      std::vector<Object*> rows;
    };
    std::vector<Scrolled> lists;
    for (ListWidget* list : all((ListWidget*)nullptr)) {
      if (!list->content) continue;
      list->SetNormalizedPosition({0.5f, 0.5f});
      app.Step(0.1f);
      lists.push_back({list, list->Offset(), list->VisibleRows()});
    }
    ChangeState();
    for (int i = 0; i < 5; ++i) app.Step(0.1f);
    for (const auto& field : fields) {
      EXPECT_TRUE(!field || field->Value() == "Ann") << screen.view << " fills " << field->GetObject().Path();
    }
    for (const auto& [list, place, rows] : lists) {
      if (!list || !list->Running()) continue;
      const Vec2f now = list->Offset(), share = list->NormalizedPosition();
      const bool fitsIn = list->content->Size().y <= list->GetObject().Size().y + 1;
      const bool isAtEnd = fitsIn || share.x >= 0.99f || share.y <= 0.01f;  // it has become shorter
      EXPECT_TRUE(isAtEnd || (now - place).Length() < 1) << screen.view << " moves " << list->GetObject().Path();
      const std::vector<Object*> rowsNow = list->VisibleRows();
      const bool hasSameRows = isAtEnd || rows.empty() || rowsNow.empty() || rowsNow.front() == rows.front();
      EXPECT_TRUE(hasSameRows) << screen.view << " takes new cells in " << list->GetObject().Path();
    }
    CloseAll();
    ForgetScreens();
  }
}
}  // namespace
