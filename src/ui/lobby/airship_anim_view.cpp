#include <cmath>

#include "engine/app.h"
#include "engine/ui/kit.h"
#include "ui/framework/view.h"

// An airship passes through the clouds of the evening. A touch ends it.
class AirshipAnimView final : public View {
 public:
  Picture sky{*this, "sky", "Page|night"};
  Picture farClouds{*this, "farClouds", "Airship|clouds"};
  Picture airship{*this, "airship", "Airship|airship"};
  Picture nearClouds{*this, "nearClouds", "Airship|clouds"};
  TouchToClose hint{*this, "hint"};

  AirshipAnimView() { backdrop = Backdrop::World; }
  void BeginShow(const Args&) override { begun_ = GetApp().clock.realTime; }
  void OnFrame() override {
    constexpr float kHalfWay = 1300, kSpeed = 150;
    const auto seconds = static_cast<float>(GetApp().clock.realTime - begun_);
    const auto pass = [seconds](float speed, float start) {
      return std::fmod(seconds * speed + start + kHalfWay, 2 * kHalfWay) - kHalfWay;
    };
    airship.GetObject().area.position = {pass(kSpeed, -400), 60 + 24 * std::sin(seconds * 0.8f)};
    farClouds.GetObject().area.position.x = -pass(40, 0);
    nearClouds.GetObject().area.position.x = -pass(260, 600);
  }

 private:
  double begun_ = 0;
};
REGISTER_VIEW(AirshipAnimView);
