#include <algorithm>
#include <string>
#include <vector>

#include "base/messages/trialeventviewmsg.h"
#include "base/messages/trialviewmsg.h"
#include "config/tables/problemgroup.h"
#include "config/tables/specialeventgroup.h"
#include "config/text_reference.h"
#include "config/texts/games.h"
#include "config/texts/growthability.h"
#include "core/common/screens/eventanswerpopview.h"
#include "core/common/screens/trialeventview.h"
#include "core/common/screens/trialmapview.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "engine/ui/kit.h"
#include "net/commands/trial.h"
#include "net/messages/trial.pb.h"
#include "player/user_info_manager.h"
#include "session/start_trial.h"
#include "ui/chapter/trial_logic.h"
#include "ui/framework/back_button.h"
#include "ui/framework/ui_config.h"
#include "ui/parts/item_cells.h"
#include "ui/parts/stage_info_panel.h"
#include "ui/parts/trial_parts.h"
#include "ui/rewards/rewards.h"

// What a player meets on the way of a trial: fights and quizzes, which can also be settled for an item.

// An event in the list.
class TrialEventItem final : public UiPart {
 public:
  static constexpr float kHeight = 124;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture selected{*this, "selected", "Ui|glassChosen"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text kind{*this, "kind"};

  std::function<void()> onClick;

  void InitItem(const SpecialeventgroupData& event, bool isSelected) {
    icon.Set(GetApp().assets.LoadSprite(isSelected ? event.icon_Selected : event.icon));
    name.Set(Utility::GetLangValueByLine(event.nameText));
    kind.Set(Utility::GetLangValueByLine(event.typeText));
    selected.Show(isSelected);
  }
  void OnCreate() override {
    UiPart::OnCreate();
    GetObject().GetOrAdd<ClickListener>().onClick = [this](const PointerEvent&) { onClick(); };
  }
};
REGISTER_COMPONENT(TrialEventItem);

class TrialEventView final : public View {
 public:
  Text title{*this, "title", Lang::Games::EventTitle};
  Button close{*this, "close", &TrialEventView::HideView};
  RowList<TrialEventItem> events{*this, "events", TrialEventItem::kHeight};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  Text info{*this, "info"};
  Text rewardsLabel{*this, "rewardsLabel", Lang::Games::EventRewards};
  ItemCells rewards{*this, "rewards"};
  Button start{*this, "start", Lang::Games::EventFight, &TrialEventView::Start};
  Button finish{*this, "finish", Lang::Games::EventFinish, &TrialEventView::Finish};
  On won{*this, &TrialEventView::RemoveEventId};

  void BeginShow(const Args& args) override {
    const Screens::TrialEventView opened = args;
    if (opened.logic) logic_ = opened.logic;
    event_ = nullptr;
  }
  void Renew() override {
    const auto before = std::exchange(rows_, Events());
    if (rows_.empty()) return HideViewSoon();
    event_ = ChosenOrNeighbour(event_, before, rows_);
    events.Renew(int(rows_.size()), [this](TrialEventItem& row, int i) {
      const SpecialeventgroupData& shown = *rows_[i];
      row.InitItem(shown, &shown == event_);
      row.onClick = [this, &shown] {
        event_ = &shown;
        RenewSoon();
      };
    });
    icon.Set(GetApp().assets.LoadSprite(event_->icon));
    name.Set(Utility::GetLangValueByLine(event_->nameText));
    info.Set(Utility::GetLangValueByLine(event_->infoText));
    rewards.ShowItems(event_->rewardShow);
    const ItemCount price = SingleItem(event_->quickFinish);
    finish.Show(User().items.Has(price));
    finish.SetText(Format("{0}\n{1} ×{2}", Lang::Games::EventFinish.Get(), ItemName(price.item), price.count));
    start.SetText(Format("{0}\n{1} ×{2}", Lang::Games::EventFight.Get(), ItemName(kPowerId), event_->apCost));
  }

 private:
  std::vector<const SpecialeventgroupData*> Events() const {
    std::vector<const SpecialeventgroupData*> rows;
    const TrialStruct* record = logic_ ? logic_->Record() : nullptr;
    for (const int id : record ? record->eventIds : std::vector<std::int32_t>()) {
      if (const auto row = GetConfigDic<SpecialeventgroupData>().Find(id)) rows.push_back(row.get());
    }
    return rows;
  }

  void Finish() {
    auto request = logic_->Ask<MainTrialEventQuickCompleteRequest>();
    request.set_eventid(event_->id);
    Send<MainTrialEventQuickComplete>(std::move(request), &TrialEventView::OnFinished);
  }
  void OnFinished(const MainTrialEventQuickCompleteResponse& reply, const MainTrialEventQuickCompleteRequest& request) {
    Remove(request.eventid());
    ShowRewardList(reply.reward());
  }

  void RemoveEventId(const TrialEventViewMsg::RemoveEventId& message) { Remove(message.event); }
  void Remove(int event) {
    if (TrialStruct* record = logic_ ? logic_->Record() : nullptr) std::erase(record->eventIds, event);
    Tell(TrialViewMsg::RefreshEventList());
    RenewSoon();
  }

  void Start() {
    constexpr int kFight = 1, kQuiz = 2;
    if (Refuses({LacksEnergy(event_->apCost)})) return;
    if (event_->type == kQuiz) {
      return OpenScreen(Screens::EventAnswerPopView{.event = event_->id, .logic = logic_.get()});
    }
    const TrialStruct* record = logic_->Record();
    if (event_->type != kFight || !record) return;
    BattleData battle;
    battle.battleType = BattleType::BT_EVENT_PVE;
    battle.battleId = event_->typeArg;
    battle.trialType = int(logic_->GetTrialType());
    battle.trialTplId = logic_->tplId;
    battle.specifyMonsterData = "2,1";
    battle.eventTplId = event_->id;
    StartTrial(std::move(battle), Screens::TrialMapView::kType, record->buffIds);
  }

  Weak<TrialViewLogic> logic_;
  std::vector<const SpecialeventgroupData*> rows_;
  const SpecialeventgroupData* event_ = nullptr;  // chosen
};
REGISTER_VIEW(TrialEventView);

// ----- The quiz -----

// All questions must be answered right, each in its time.
class EventAnswerPopView final : public View {
 public:
  Text title{*this, "title", Lang::Games::QuizTitle};
  Text number{*this, "number"};
  Text time{*this, "time"};
  Text question{*this, "question"};
  Button answers[4]{{*this, "answer1", [](EventAnswerPopView& pop) { pop.Answer(1); }},
                    {*this, "answer2", [](EventAnswerPopView& pop) { pop.Answer(2); }},
                    {*this, "answer3", [](EventAnswerPopView& pop) { pop.Answer(3); }},
                    {*this, "answer4", [](EventAnswerPopView& pop) { pop.Answer(4); }}};
  Text verdict{*this, "verdict"};
  Button again{*this, "again", &EventAnswerPopView::Again};
  Button next{*this, "next", Lang::Games::QuizNext, &EventAnswerPopView::Next};
  Button end{*this, "end", Lang::Games::QuizEnd, &EventAnswerPopView::End};
  Button leave{*this, "leave", Lang::GrowthAbility::Cancel, &EventAnswerPopView::HideView};

  void BeginShow(const Args& args) override {
    const Screens::EventAnswerPopView opened = args;
    event_ = GetConfigDic<SpecialeventgroupData>().Find(opened.event);
    logic_ = opened.logic;
    questions_.clear();
    for (const ProblemgroupData& row : GetConfigDic<ProblemgroupData>()) {
      if (event_ && row.groupId == event_->typeArg) questions_.push_back(&row);
    }
    if (questions_.empty()) return HideView();
    std::ranges::stable_sort(questions_, {}, &ProblemgroupData::sort);
    Ask(0);
  }

 private:
  enum class State : std::uint8_t { Open, Right, Won, Lost };

  void Ask(std::size_t question) {
    current_ = question;
    const ProblemgroupData& row = *questions_[current_];
    left_ = row.cd;
    number.Set(Format(Lang::Games::QuestionNumber.Get(), current_ + 1));
    this->question.Set(Utility::GetLangValueByLine(row.problemText));
    const TextList texts(row.answerText);
    for (int i = 0; i < int(std::size(answers)); ++i) {
      answers[i].Show(i < texts.size());
      answers[i].SetText(Utility::GetLangValueByLine(texts[i]));
    }
    Show(State::Open, Lang::Games::QuizHint);
    clock_.Stop();
    clock_ = StartRoutine(CountDown());
  }

  // A decided question takes no more answers.
  void Show(State state, LangText text) {
    state_ = state;
    verdict.Set(text.Get());
    FitCard();
    verdict->color = state == State::Open ? Kit::kQuiet : state == State::Lost ? UiConfig::kLoss : UiConfig::kGain;
    for (Button& answer : answers) answer->interactable = state == State::Open;
    UiBackButtonNode& key = GetObject().GetOrAdd<UiBackButtonNode>();
    key.canBeClose = state == State::Won || state == State::Lost;  // nobody runs from a question
    key.backTargetObj = state == State::Won ? &end.GetObject() : nullptr;
    next.Show(state == State::Right);
    end.Show(state == State::Won);
    again.Show(state == State::Lost);
    leave.Show(state == State::Lost);
    if (state == State::Lost) {
      again.SetText(Format("{0}\n{1} ×{2}", Lang::Games::QuizAgain.Get(), ItemName(kPowerId), event_->apCost));
    }
  }
  // It grows downwards, so that nothing moves under the finger.
  void FitCard() {
    constexpr float kQuestion = 296, kAnswer = 104, kVerdict = 104, kButtons = 116;
    const auto shown = std::ranges::count_if(answers, [](const Button& answer) { return answer.Shown(); });
    const bool hasButtons = state_ != State::Open;
    Object& card = *Find("Info/Panel");
    card.area = Area::At({0.5f, 1}, {0, -60}, card.area.size);
    card.area.size.y = kQuestion + kAnswer * float(shown) + kVerdict + (hasButtons ? kButtons : 0);
    verdict.GetObject().area.position.y = hasButtons ? 44 + kButtons : 44;
  }
  void ShowTime() { time.Set((left_ < 10 ? "0" : "") + std::to_string(std::max(left_, 0))); }

  // Each question has all of its seconds.
  Routine CountDown() {
    for (ShowTime(); left_ > 0; ShowTime()) {
      co_await RealSeconds(1);
      if (state_ != State::Open) co_return;
      --left_;
    }
    Show(State::Lost, Lang::Games::QuizTimeout);
    Report(false);
  }

  void Answer(int answer) {
    if (state_ != State::Open) return;
    const int right = questions_[current_]->isTrue;
    const bool isRight = answer == right, isLast = current_ + 1 == questions_.size();
    Show(!isRight ? State::Lost
         : isLast ? State::Won
                  : State::Right,
         isRight ? Lang::Games::QuizCorrect : Lang::Games::QuizWrong);
    if (!isRight) Mark(answer, "Ui|buttonNo");
    Mark(right, "Ui|buttonYes");
    if (!isRight || isLast) Report(isRight);
  }

  // These two keep their light, the others are dimmed.
  void Mark(int answer, const std::string& sprite) {
    if (answer < 1 || answer > int(std::size(answers))) return;
    ButtonWidget& button = *answers[answer - 1];
    button.interactable = true;
    button.GetObject().Get<ImageWidget>()->sprite = GetApp().assets.LoadSprite(sprite);
    button.pressedSprite = GetApp().assets.LoadSprite(sprite + "Down");
  }

  void Report(bool isWon) {
    if (!logic_) return;
    auto request = logic_->Ask<MainTrialEventCompleteRequest>();
    request.set_eventid(event_->id);
    request.set_iswin(isWon);
    Send<MainTrialEventComplete>(std::move(request), &EventAnswerPopView::OnReported);
  }
  void OnReported(const MainTrialEventCompleteResponse& reply, const MainTrialEventCompleteRequest& request) {
    won_ = GetAllTypeItems(reply.reward());
    if (!request.iswin()) return;
    Tell(TrialEventViewMsg::RemoveEventId{.event = request.eventid()});
  }

  void Next() { Ask(current_ + 1); }
  void Again() {
    if (!Refuses({LacksEnergy(event_->apCost)})) Ask(0);
  }
  void End() {
    HideView();
    ShowRewardList(won_);
  }

  Ref<const SpecialeventgroupData> event_;
  Weak<TrialViewLogic> logic_;
  std::vector<const ProblemgroupData*> questions_;
  std::size_t current_ = 0;
  int left_ = 0;  // seconds
  RoutineHandle clock_;
  State state_{};
  RewardItems won_;
};
REGISTER_VIEW(EventAnswerPopView);
