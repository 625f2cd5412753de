#include <algorithm>
#include <stdexcept>

#include "battle/battle.h"
#include "battle/entity/hero.h"
#include "battle/map/map.h"
#include "battle/mode/games/room_game.h"
#include "config/tables/games.h"

namespace {
constexpr std::string_view kTransStartPath = "Common/Effect/MapEffect/SGameEffect02/Effect_TransStart",
                           kTransEndPath = "Common/Effect/MapEffect/SGameEffect02/Effect_TransEnd";
constexpr Fixed kMarkSeconds = 1, kErrorSeconds = Fixed(3) / 2;

void Hide(Battle& battle, List<int>& effects) {
  for (const int uid : effects) battle.Show(EffectHidden{uid, 0});
  effects.clear();
}
}  // namespace

// "frames between two shows|columns,rows|turns|frames from mark to mark|whether a mistake leads back", and the looks of
// three marks.
SingleLineGame::SingleLineGame(RoomGame& game) {
  const auto& road = game.room.asset.road;
  if (!road) throw std::runtime_error("the room has no road");
  start_ = game.room.Placed(road->start);
  cells_ = game.room.Placed(road->cells);
  end_ = game.room.Placed(road->end);

  const auto [show, size, turns, mark, back] = CellFields<std::string_view, 5, '|'>(game.row.parameter);
  showInterval_ = Int(show);
  width_ = IntList(size)[0];
  height_ = IntList(size)[1];
  turns_ = Int(turns);
  markInterval_ = Int(mark);
  leadsBack_ = Int(back) != 0;
  const CellList<std::string_view> paths(game.row.path);
  if (width_ < 2 || height_ < 3 || turns_ > width_ - 2) throw std::runtime_error("the grid is too small");
  if (paths.size() < 3) throw std::runtime_error("a mark has no look");
  markPath_ = paths[0];
  walkedPath_ = paths[1];
  errorPath_ = paths[2];
  SetupLineState(game.battle.random);
}

// One column after the other. In some the way also takes the cell above or below, and goes on from there; turns that
// follow each other lead on to the same side, as far as the grid goes.
void SingleLineGame::SetupLineState(Random& random) {
  int last = random.Range(2, height_ - 2);
  line_ = {last};
  List<int> columns, turns;
  for (int i = 1; i < width_ - 1; ++i) columns.push_back(i);
  for (int i = 0; i < turns_; ++i) {
    const int chosen = random.Range(0, int(columns.size()));
    turns.push_back(columns[chosen]);
    columns.erase(columns.begin() + chosen);
  }
  int side = 0;
  for (int column = 1; column < width_; ++column) {
    last += height_;
    line_.push_back(last);
    const int row = last % height_;
    const bool isTurn = std::ranges::find(turns, column) != turns.end();
    if (!isTurn || (row == 0 && side < 0) || (row == height_ - 1 && side > 0)) {
      side = 0;
      continue;
    }
    if (row == 0) {
      side = 1;
    } else if (row == height_ - 1) {
      side = -1;
    } else if (side == 0) {
      side = random.Range(0, 10) % 2 == 1 ? -1 : 1;
    }
    last += side;
    line_.push_back(last);
  }
}

bool SingleLineGame::IsReady(RoomGame& game) {
  const Hero* hero = game.player();
  return hero && start_.Contains(hero->GetPosition());
}

void SingleLineGame::Begin(RoomGame& game) {
  markTime_ = game.battle.frameCount();
  showTime_ = markTime_ - showInterval_;
  const Vec2 middle = (start_.Center().Flat() + end_) * kHalf;
  const Fixed size(CellList<double>(game.row.battleCamera)[1]);
  game.battle.Show(CameraChanged{CameraState::BOSS_CREATE, middle, size});
}

void SingleLineGame::Frame(RoomGame& game) {
  if (showInterval_ < 1 || game.battle.frameCount() - showTime_ >= showInterval_) ShowLineEffects(game);
  CheckState(game);
}

void SingleLineGame::ShowLineEffects(RoomGame& game) {
  const int now = game.battle.frameCount();
  if (isShown_ || now - markTime_ < markInterval_) return;
  const bool isOnce = showInterval_ < 1;
  if (nextMark_ < int(line_.size())) {
    const int uid = game.ShowMark(markPath_, CenterOf(line_[nextMark_++]), isOnce ? Fixed(0) : kMarkSeconds);
    if (isOnce) shown_.push_back(uid);
    markTime_ = nextMark_ == int(line_.size()) ? now + markInterval_ : now;  // the whole way stays a moment longer
    return;
  }
  nextMark_ = 0;
  showTime_ = now;
  isShown_ = isOnce;
  Hide(game.battle, shown_);
  const int wall = game.room.asset.road->wall;
  if (wall >= 0) game.room.brokens[wall]->Broken();
}

void SingleLineGame::CheckState(RoomGame& game) {
  const Counted<Hero> hero = game.player();
  const int cell = hero ? CellAt(hero->GetPosition()) : -1;
  if (cell < 0 || cell == lastCell_) return;
  lastCell_ = cell;
  const bool isRight = std::ranges::find(line_, cell) != line_.end();
  if (isRight && std::ranges::find(walked_, cell) != walked_.end()) return;
  marks_.push_back(isRight ? game.ShowMark(walkedPath_, CenterOf(cell))
                           : game.ShowMark(errorPath_, CenterOf(cell), kErrorSeconds));
  if (isRight) walked_.push_back(cell);
  game.battle.bus.Send(RoomFlowMsg{.id = MessageId::kSingleLineEnter, .flag = isRight});
  if (!isRight && leadsBack_) SendBack(game, *hero);
}

void SingleLineGame::SendBack(RoomGame& game, Hero& hero) {
  game.ShowMark(kTransStartPath, hero.GetPosition(), kErrorSeconds);
  const Vec2 start = start_.Center().Flat();
  hero.SetupPosition(start, true);
  game.ShowMark(kTransEndPath, start, kErrorSeconds);
  Hide(game.battle, marks_);
  walked_.clear();
}

int SingleLineGame::CellAt(Vec2 position) const {
  if (!cells_.Contains(position)) return -1;
  const Vec2 size = cells_.Size().Flat(), from = position - cells_.min.Flat();
  const int column = std::min((from.x * width_ / size.x).Floor(), width_ - 1);
  const int row = std::min((from.y * height_ / size.y).Floor(), height_ - 1);
  return column * height_ + row;
}

Vec2 SingleLineGame::CenterOf(int cell) const {
  const Vec2 size = cells_.Size().Flat();
  return cells_.min.Flat() +
         Vec2{size.x * (Fixed(cell / height_) + kHalf) / width_, size.y * (Fixed(cell % height_) + kHalf) / height_};
}

void SingleLineGame::End(RoomGame& game) {
  if (markTime_ > 0) game.battle.Show(CameraChanged{CameraState::IN_ROOM, {}});
  Hide(game.battle, shown_);
  Hide(game.battle, marks_);
}
