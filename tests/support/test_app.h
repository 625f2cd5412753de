#pragma once
#include <string>
#include <vector>

#include "engine/app.h"

// An App that draws nothing, and steps of it.
struct TestApp : App {
  TestApp() : App({.screen = Screen::None}) {}
  void Steps(int frames) {
    for (int i = 0; i < frames; ++i) Step(1.0f / 60);
  }
};

// Notes which hooks are called, in their order.
struct Witness : Component {
  std::vector<std::string> calls;

  void OnCreate() override { calls.push_back("create"); }
  void OnEnable() override { calls.push_back("enable"); }
  void OnStart() override { calls.push_back("start"); }
  void OnFrame() override { calls.push_back("frame"); }
  void OnLateFrame() override { calls.push_back("late"); }
  void OnDisable() override { calls.push_back("disable"); }
  void OnDestroy() override { calls.push_back("destroy"); }
  void Tick() { calls.push_back("tick"); }
};
