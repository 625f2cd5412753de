#include "session/battle_log.h"

#include "base/files.h"

void BattleLog::Print(std::string line) {
  if (isOn) lines_.push_back(std::move(line));
}

void BattleLog::SaveLogToFile() {
  if (lines_.empty()) return;
  std::string text;
  for (const std::string& line : lines_) text += line + '\n';
  CleanLogs();
  WriteFile(folder_ + "/debug" + std::to_string(index_++) + ".txt", text);
}
