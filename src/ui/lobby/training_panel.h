#pragma once
#include <array>

#include "base/messages/battleviewmsg.h"
#include "config/texts/training.h"
#include "ui/battle/buff_icons.h"
#include "ui/framework/view.h"

// The damage that the own hero deals in the training area. A measurement begins with the first blow and ends six
// seconds after the last one, or by the button; its numbers stay until the next.
class LobbyTrainPanel final : public UiPart {
 public:
  Picture back{*this, "back", "Ui|panel"};
  Text heading{*this, "heading", Lang::Training::TrainingTitle};
  Text secondName{*this, "secondName", Lang::Training::DamagePerSecond};
  Text second{*this, "second"};
  Text bestName{*this, "bestName", Lang::Training::HighestDamage};
  Text best{*this, "best"};
  Text averageName{*this, "averageName", Lang::Training::AverageDamage};
  Text average{*this, "average"};
  Text timeName{*this, "timeName", Lang::Training::TrainingTime};
  Text time{*this, "time"};
  Button reset{*this, "reset", Lang::Training::ResetTraining, &LobbyTrainPanel::End};

  BuffRow buffs{*this, "buffs"};  // on the dummy

  On hit{*this, &LobbyTrainPanel::OnHit};

  int heroId = -1;  // whose blows count

  void OnEnable() override;
  void OnFrame() override;

 private:
  void OnHit(const BattleViewMsg::AvatarStatistics& message);
  void End() { isRunning_ = false; }
  void Clear();
  void ShowNumbers(double passed);  // seconds

  bool isRunning_ = false;
  float sinceSecond_ = 0, sinceHit_ = 0;
  double total_ = 0, current_ = 0;  // damage: of the measurement, of this second
  int seconds_ = 0;
  std::array<double, 5> last_{};  // seconds, as a ring
};
