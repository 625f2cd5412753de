#pragma once
#include <gtest/gtest.h>

#include "config/packed_config.h"
#include "core/audio_mgr.h"
#include "core/common/language_manager.h"
#include "core/scene_load_manager.h"
#include "core/screen_manager.h"
#include "engine/assets.h"
#include "net/protocol/protocol_manager.h"
#include "player/user_info_manager.h"
#include "temporary_folder.h"
#include "test_app.h"
#include "ui/framework/back_button.h"
#include "ui/framework/renewal.h"
#include "ui/framework/view_manager.h"

// What screens live in, without a window and without servers: requests wait in their queue.
struct UiWorld : private ProtocolHost {
  // As the client does.
  struct Rounds final : Component {
    Renewal* renewal = nullptr;
    void OnLateFrame() override { renewal->Round(); }
  };

  TestApp app;
  TemporaryFolder folder;
  ScreenManager screens{app.routines};
  AudioMgr audio{app};
  SceneLoadManager scenes{app};
  HttpClient http;
  ProtocolManager protocol{http, *this};
  UserInfoManager player{folder.path, app.preferences};
  ViewLoadManager loader{app};
  UiBackButtonMgr backKey{app};
  Renewal renewal{app};
  Rounds& rounds{AddRounds()};
  ViewManager& views;

  UiWorld() : views(app.scenes.New("Ui").Add<ViewManager>()) {
    protocol.Restart();
    app.Steps(1);
  }

  // Puts a screen of the test in the place of one of the client's, as a template of the data does.
  template <class Screen>
  void Replace(ViewType type) {
    ClassOf<Screen>().Register({});
    EXPECT_EQ(ComponentClass::Named(ClassOf<Screen>().name), &ClassOf<Screen>()) << "another test has one of that name";
    Object& object = app.scenes.New("screen");
    object.SetActive(false);
    object.area = Area::Fill();
    object.NewChild("Info").area = Area::Fill();
    object.NewChild("Mask");
    object.Add<Screen>();
    const auto made = std::make_shared<Template>();
    made->tree = app.scenes.Write(object);
    object.Destroy();
    app.assets.load = [made, path = loader.GetPathByViewType(type), others = app.assets.load](std::string_view wanted) {
      return wanted == path ? AssetPtr(made) : others(wanted);
    };
  }

  template <class... Values>
  void Send(MsgId message, const Values&... values) {
    MessageManager::Instance().Dispatch(message, values...);
  }

 private:
  Rounds& AddRounds() {
    Rounds& added = app.scenes.New("Rounds").Add<Rounds>();
    added.renewal = &renewal;
    return added;
  }
  void Lock() override {}
  void UnLock() override {}
  void UnLockAll() override {}
  void ShowTip(std::string_view) override {}
  void ShowConfirm(std::string_view, const Callback<>&) override {}
  void ShowRetry(std::string_view, const Callback<>&, const Callback<>&) override {}
  void SynchronizationServerData(const Messages::PlayerAttrUpdate&) override {}
  void GotoAppStore() override {}
  void ForgetLoginMethod() override {}
  void SaveRecords() override {}
  void BackToLogin() override {}
};
