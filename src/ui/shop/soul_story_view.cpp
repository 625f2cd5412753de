#include <algorithm>
#include <vector>

#include "config/tables/heroicsoul.h"
#include "config/tables/soulstorytask.h"
#include "config/text_reference.h"
#include "config/texts/gachainfo.h"
#include "config/texts/soultask.h"
#include "core/common/screens/servanttipview.h"
#include "core/common/screens/soulstorytaskrewardview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "player/models/task_model.h"
#include "player/rules/tales.h"
#include "player/rules/tasks.h"
#include "ui/framework/lists.h"
#include "ui/framework/navigation.h"
#include "ui/parts/page.h"
#include "ui/rewards/rare_show.h"
#include "ui/rewards/rewards.h"

// A tale in the row of all: a portrait once it is known.
class TaleCell final : public UiPart {
 public:
  static constexpr Vec2f kSize{224, 290};
  static constexpr std::string_view kCard = "glass";

  Picture chosen{*this, "chosen", "Ui|glassChosen"};
  Picture portrait{*this, "portrait"};
  Text name{*this, "name"};
  Picture met{*this, "met", "Ui|heart"};

  void InitNode(const SoulstorytaskData& row) {
    const Tales::State state = Tales::StateOf(row);
    const bool isKnown = state != Tales::State::Unknown, isMet = state == Tales::State::Met;
    const bool isCurrent = Tales::Current() == &row;
    GetObject().name = "tale" + std::to_string(row.id);
    portrait.Set(GetApp().assets.LoadSprite(isKnown ? row.icon : "Ui|question"));
    portrait->color = isKnown ? Color() : Color::Hex(0x59617d);
    name.Set(Tales::NameOf(row));
    name->color = isCurrent ? Kit::kAccent : isMet ? Kit::kBright : Kit::kQuiet;
    chosen.Show(isCurrent);
    met.Show(isMet);
    GetObject().GetOrAdd<ClickListener>().onClick = [isMet](const PointerEvent&) {
      if (isMet) ScreenManager::Instance().ShowTip(Lang::SoulTask::ClaimedTip.Get());
    };
  }
};
REGISTER_COMPONENT(TaleCell);

// The tales of the servants, told one after another. Whoever does what a tale asks for meets its servant.
class SoulStoryTaskView final : public View {
 public:
  PanelOf<PageStage> stage{*this, "Stage"};
  Button back{*this, "back", &SoulStoryTaskView::HideView};
  Text heading{*this, "heading", Lang::SoulTask::Title};
  Text chapter{*this, "chapter"};
  Text name{*this, "name"};
  Text task{*this, "task"};
  Button look{*this, "look", "?", &SoulStoryTaskView::Look};
  Button search{*this, "search", Lang::SoulTask::GoSearch,
                [](SoulStoryTaskView& view) { LinkToView(view.tale_->skipId); }};
  Button meet{*this, "meet", Lang::SoulTask::Meet, &SoulStoryTaskView::Meet};
  GridList<TaleCell> tales{*this, "tales", TaleCell::kSize, 20};

  SoulStoryTaskView() {
    backdrop = Backdrop::Room;
    showMode = ViewShowMode::WaitNetwork;
    tales.centred = true;
  }
  void BeginShow(const Args&) override { OpenWith<GetSoulStoryTask>({}, &SoulStoryTaskView::OnTales); }
  void OnUncovered() override { Send<GetSoulStoryTask>({}, &SoulStoryTaskView::OnTales, false); }
  void Renew() override;

 private:
  void OnTales(const GetSoulStoryTaskResponse& reply) { OwnTasks().Setup(TaskFamily::SoulStory, reply.tasklist()); }

  void Look() {
    ServantData servant;
    servant.tplId = tale_->soulId;
    servant.level = servant.grade = 1;
    OpenScreen(Screens::ServantTipView{.servant = &servant});
  }

  void Meet() {
    GetSoulStoryTaskRewardRequest request;
    request.set_tplid(tale_->id);
    Send<GetSoulStoryTaskReward>(std::move(request), &SoulStoryTaskView::OnMet);
  }
  void OnMet(const GetSoulStoryTaskRewardResponse& reply) {
    Tales::OnMet(*tale_);
    if (reply.reward().servantitemlist().empty()) return ShowRewardList(reply.reward());
    OpenScreen(
        Screens::SoulStoryTaskRewardView{.servant = static_cast<int>(reply.reward().servantitemlist(0).tplid())});
  }

  const SoulstorytaskData* tale_ = nullptr;
  std::vector<const SoulstorytaskData*> rows_;
};

void SoulStoryTaskView::Renew() {
  const SoulstorytaskData* before = std::exchange(tale_, Tales::Current());
  rows_.clear();
  for (const SoulstorytaskData& row : GetConfigDic<SoulstorytaskData>()) rows_.push_back(&row);
  std::ranges::stable_sort(rows_, {}, [](const auto* row) { return std::pair(row->groupId, row->sort); });
  tales.Renew(static_cast<int>(rows_.size()), [this](TaleCell& node, int i) { node.InitNode(*rows_[i]); });
  for (Widget* part : std::initializer_list<Widget*>{&stage, &chapter, &task, &look, &search, &meet}) part->Show(tale_);
  if (!tale_) return name.Set(Lang::SoulTask::Finished.Get());

  chapter.Set(Tales::ChapterOf(tale_->groupId));
  name.Set(Utility::GetLangValueByLine(tale_->taskTitle));
  std::string_view parameters = tale_->taskArg;
  const int condition = Int(NextPart(parameters, '|'));
  task.Set(GetTaskContentInfo(condition, parameters));
  if (before != tale_) stage->SetFigure(ConfigUtility::GetHeroicsoulData(tale_->soulId)->picPath, {440, 440});
  const bool isDone = Tales::StateOf(*tale_) == Tales::State::Done;
  meet.Show(isDone);
  search.Show(!isDone);
}
REGISTER_VIEW(SoulStoryTaskView);

// Tells that a new tale has begun.
class SoulStoryTaskShowView final : public View {
 public:
  PanelOf<RareShow> show{*this, "show"};
  TouchToClose next{*this, "next", Lang::GachaInfo::ResultContinue};

  SoulStoryTaskShowView() { backdrop = Backdrop::World; }
  void BeginShow(const Args&) override {
    constexpr int kGolden = 5;
    show->Show(GetApp().assets.LoadSprite("Ui|book"), Lang::SoulTask::NewStory.Get(), kGolden);
  }

 private:
  std::string_view LayoutName() const override { return "NewShowView"; }
};
REGISTER_VIEW(SoulStoryTaskShowView);
