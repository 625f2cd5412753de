#pragma once
#include <string>
#include <vector>

// What a battle notes for developers, line by line, and writes to a file of its own when it ends: debug0.txt,
// debug1.txt and so on, from 0 in every run of the client. While it is on, the battle's state hash is in it after each
// frame, so that the files of two runs tell where these part.
class BattleLog {
 public:
  explicit BattleLog(std::string folder) : folder_(std::move(folder)) {}

  bool isOn = false;
  void Print(std::string line);
  void CleanLogs() { lines_.clear(); }  // for who only wants what comes now
  void SaveLogToFile();                 // no lines, no file

 private:
  const std::string folder_;
  std::vector<std::string> lines_;
  int index_ = 0;
};
