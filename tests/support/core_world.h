#pragma once
#include <chrono>
#include <functional>
#include <string>

#include "base/files.h"
#include "base/message_bus.h"
#include "base/messages/noticemsg.h"
#include "core/screen_manager.h"
#include "core/u_resources.h"
#include "temporary_folder.h"
#include "test_app.h"

// What the managers of core/ stand on: an App that draws nothing, empty folders, and the assets in them.
struct CoreWorld {
  explicit CoreWorld(std::string gameData = {})
      : folders(folder / "own", gameData.empty() ? folder / "game" : std::move(gameData)) {}

  // A bundle of text assets, where the client was installed or, patched, where patches go.
  void AddBundle(const std::string& path, const BundleContent& content, bool isPatched = false) {
    WriteBundle((isPatched ? folders.GetAssetPackPath() : folders.GetAssetBundleBaseUrl()) + "/" + path, content);
  }
  std::string Text(std::string_view asset) {
    const auto text = std::dynamic_pointer_cast<TextAsset>(app.assets.load(asset));
    return text ? text->content : "none";
  }
  // Steps frames until it is so. A busy machine may need long for a server's answer or a file.
  bool StepUntil(const std::function<bool()>& condition) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(3);
    while (!condition() && std::chrono::steady_clock::now() < end) {
      app.Steps(1);
      usleep(100);
    }
    return condition();
  }

  TemporaryFolder folder;
  TestApp app;
  UPlatform folders;
  UResources resources{app, folders};
  ScreenManager screens{app.routines};
};

// Presses the first button of every box as soon as it is shown, and keeps what the boxes said.
class BoxPresser : public Owner {
 public:
  std::vector<std::string> texts;
  std::function<void()> beforePress = [] {};

 private:
  void Press(const Args& args) {
    const auto* action = args[2].As<const NoticeAction*>();
    texts.push_back(args[0].As<const ConfirmStruct*>()->content);
    beforePress();
    (*action)();
  }
  MessageManager::Subscription shown_{MessageManager::Instance(), NoticeMsg::ShowWindowDialog::kId,
                                      Bind<&BoxPresser::Press>(this)};
};
