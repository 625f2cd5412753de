#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "config/tables/production.h"
#include "config/tables/showboard.h"
#include "config/text_reference.h"
#include "config/texts/showboard.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/session.h"
#include "net/messages/session.pb.h"
#include "player/rules/show_board.h"
#include "player/user_info_manager.h"
#include "ui/framework/navigation.h"
#include "ui/lobby/entrances.h"
#include "ui/parts/page.h"
#include "ui/parts/props_item.h"

namespace {
struct ShowBoardInfo {
  const ShowboardData* tplData = nullptr;
  std::uint64_t endTime = 0;  // 0: none
};
using Notices = std::vector<ShowBoardInfo>;

// What it waits for, by the guardian's level or by the runs; empty once it is open.
std::string LockTextOf(const ShowboardData& notice) {
  const UserInfoManager& user = User();
  if (notice.needShow == 1) {
    const bool isOpen = user.guardianData.guardianLevel >= notice.needLv;
    return isOpen ? std::string() : Format(Lang::ShowBoard::GuardianLevel.Get(), notice.needLv);
  }
  const MainLine needed = MainLinePosition(notice.needMain);
  return needed <= user.bestRun ? std::string()
                                : Format(Lang::ShowBoard::ClearExpedition.Get(), needed.grade, needed.stage);
}

void Follow(const ShowboardData& notice) {
  if (!LockTextOf(notice).empty()) {
    return ScreenManager::Instance().ShowTip(
        (notice.needShow == 1 ? Lang::ShowBoard::LevelTooLow : Lang::ShowBoard::AdvanceFirst).Get());
  }
  const auto way = GetConfigDic<ProductionData>().Find(notice.production);
  if (way) LinkToView(way->viewLink, way->viewLinkMark);
}
}  // namespace

// A notice: what there is, one thing that it yields, and how long. A touch leads there.
class BoardItem : public UiPart {
 public:
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|glass"};
  Picture picture{*this, "picture"};
  Text name{*this, "name"};
  Text timeLine{*this, "timeLine"};
  Picture lockSign{*this, "lockSign", "Ui|lock"};
  Text lockText{*this, "lockText"};
  ItemCell reward{*this, "reward"};
  Every tick{*this, 1, &BoardItem::UpdateTime};

  void InitItem(const ShowBoardInfo& notice);
  void Renew() override;  // whether it is open

 private:
  void UpdateTime();

  ShowBoardInfo notice_;
  std::optional<Item> reward_;
};

class BoardFightTimeItem final : public BoardItem {};
class BoardActivityItem final : public BoardItem {};
REGISTER_COMPONENT(BoardFightTimeItem);
REGISTER_COMPONENT(BoardActivityItem);

void BoardItem::InitItem(const ShowBoardInfo& notice) {
  notice_ = notice;
  const ShowboardData& row = *notice.tplData;
  name.Set(Utility::GetLangValueByLine(row.name));
  picture.Set(GetApp().assets.LoadSprite(row.barPic));
  const bool hasReward = row.rewardShow > 0 && GetConfigDic<ItemData>().Find(row.rewardShow);
  reward.Show(hasReward);
  if (hasReward) reward.Set(reward_.emplace(row.rewardShow, 0));
  GetObject().GetOrAdd<ClickListener>().onClick = [&row](const PointerEvent&) { Follow(row); };
  Renew();
  UpdateTime();
}

void BoardItem::Renew() {
  if (!notice_.tplData) return;
  const std::string lock = LockTextOf(*notice_.tplData);
  picture->color = lock.empty() ? Color() : Color::Hex(0x6a7090);
  lockSign.Show(!lock.empty());
  lockText.Show(!lock.empty());
  lockText.Set(lock);
  timeLine.Show(lock.empty());
}

void BoardItem::UpdateTime() {
  if (!notice_.tplData) return;
  timeLine.Set(NoticeTimeText(notice_.endTime));
}

// Notices to leaf through; the pages turn by themselves until a finger holds them.
class BoardPages final : public UiPart {
 public:
  Text heading{*this, "heading"};
  Scroll pages{*this, "pages"};
  Node points{*this, "points"};
  Every turn{*this, 5, &BoardPages::Turn};

  void OnCreate() override {
    UiPart::OnCreate();
    for (const Weak<Object>& shade : {pages->moreBefore, pages->moreAfter}) {
      if (shade) shade->Destroy();  // the points tell that there is more
    }
  }
  void InitPages(std::string_view title, const Notices& notices);

 private:
  static constexpr float kItemSize = 560;

  void Turn() {
    if (count_ > 1 && !isDragged_) GoTo(index_ + 1 < count_ ? index_ + 1 : 0);
  }
  void OnDrag(const PointerEvent& event);
  void GoTo(int index);
  void LightPoints();

  int count_ = 0, index_ = 0;
  bool isDragged_ = false;
};
REGISTER_COMPONENT(BoardPages);

void BoardPages::InitPages(std::string_view title, const Notices& notices) {
  heading.Set(title);
  count_ = static_cast<int>(notices.size());
  Object& content = *pages->content;
  pages->horizontal = true;
  pages->vertical = false;
  pages->onDrag = [this](const PointerEvent& event) { OnDrag(event); };
  content.DestroyChildren();
  points.GetObject().DestroyChildren();
  content.area = Area::At({0, 0.5f}, {}, {kItemSize * static_cast<float>(count_), pages.GetObject().Size().y});
  for (int i = 0; i < count_; ++i) {
    const auto place = static_cast<float>(i);
    Object& page = content.NewChild("page" + std::to_string(i + 1));
    page.area = Area::At({0, 0.5f}, {kItemSize * place, 0}, {kItemSize, content.area.size.y});
    page.Add<BoardActivityItem>().InitItem(notices[i]);
    const float middle = (place - static_cast<float>(count_ - 1) / 2) * 36;
    Kit::AddDrawing(points.GetObject(), "point", "round", Area::At({0.5f, 0.5f}, {middle, 0}, {18, 18}));
  }
  index_ = 0;
  isDragged_ = false;  // it may have been when the board closed
  pages->SetOffset({});
  LightPoints();
}

void BoardPages::OnDrag(const PointerEvent& event) {
  isDragged_ = event.kind != PointerEvent::EndDrag;
  if (isDragged_) return;
  const float place = pages->Offset().x / kItemSize;
  const int before = static_cast<int>(place);
  GoTo(std::clamp(place - static_cast<float>(before) > 0.5f ? before + 1 : before, 0, std::max(count_ - 1, 0)));
}

void BoardPages::GoTo(int index) {
  index_ = index;
  pages->StopMoving();
  GetApp().tweens.Play(Tween(
                           *pages, [this] { return pages->Offset().x; },
                           [this](float x) {
                             pages->SetOffset({x, 0});
                           },
                           kItemSize * static_cast<float>(index), 0.35f)
                           .SetEase(Ease::OutQuint));
  LightPoints();
}

void BoardPages::LightPoints() {
  int i = 0;
  for (Object* point : points.GetObject().Children()) {
    point->Get<ImageWidget>()->color = i++ == index_ ? Kit::kAccent : Kit::kQuiet.WithAlpha(0.4f);
  }
}

// What goes on at the moment: fights that end, ways to grow, and new looks.
class ShowBoardView final : public View {
 public:
  Text heading{*this, "heading", Lang::ShowBoard::Title};
  Text fightTitle{*this, "fightTitle", Lang::ShowBoard::LimitedChallenges};
  RowList<BoardFightTimeItem> fights{*this, "fights", 264};
  PanelOf<BoardPages> study{*this, "study"};
  PanelOf<BoardPages> skins{*this, "skins"};
  Toggle mute{*this, "mute", Lang::ShowBoard::NotAgainToday, &ShowBoardView::OnToggleChange};
  Button back{*this, "back", &ShowBoardView::HideView};

  ShowBoardView() {
    backdrop = Backdrop::Room;
    showMode = ViewShowMode::WaitNetwork;
  }
  void BeginShow(const Args&) override { OpenWith<GetNotice>({}, &ShowBoardView::OnNotices); }

 private:
  enum UiType { Fight = 1, Study, Skin };

  void OnNotices(const GetNoticeResponse& reply);
  void OnToggleChange(bool isOn) { ShowBoard::SetMuted(GetApp().preferences, isOn); }
};
REGISTER_VIEW(ShowBoardView);

void ShowBoardView::OnNotices(const GetNoticeResponse& reply) {
  const auto noticesOf = [&](UiType type) {
    Notices notices;
    for (const Messages::Notice& notice : reply.noticelist()) {
      const auto row = GetConfigDic<ShowboardData>().Find(notice.tplid());
      if (row && row->uiType == type) notices.push_back({row.get(), notice.endtime()});
    }
    std::ranges::stable_sort(notices, {}, [](const ShowBoardInfo& notice) { return notice.tplData->sort; });
    return notices;
  };
  const Notices notices = noticesOf(Fight);
  fights.Show(static_cast<int>(notices.size()),
              [notices](BoardFightTimeItem& item, int i) { item.InitItem(notices[i]); });
  study->InitPages(Lang::ShowBoard::GrowStronger.Get(), noticesOf(Study));
  skins->InitPages(Lang::ShowBoard::NewLooks.Get(), noticesOf(Skin));
  mute->SetOnQuietly(ShowBoard::IsMuted(GetApp().preferences));
}
