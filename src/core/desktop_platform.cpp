#include <SDL.h>
#include <langinfo.h>
#include <locale.h>

#include <fstream>

#include "base/log.h"
#include "core/platform.h"

namespace {
class DesktopPlatform final : public Platform {
 public:
  float RefreshRate() const override {
    SDL_DisplayMode mode;
    if (!SDL_WasInit(SDL_INIT_VIDEO) || SDL_GetDesktopDisplayMode(0, &mode) != 0 || mode.refresh_rate <= 0) return 60;
    return float(mode.refresh_rate);
  }

  std::string Language() const override {
    SDL_Locale* locales = SDL_GetPreferredLocales();
    std::string language;
    if (locales && locales->language) language = locales->language;
    if (!language.empty() && locales->country) language += std::string("_") + locales->country;
    SDL_free(locales);
    return language;
  }

  std::string Region() const override {
    const locale_t own = newlocale(LC_ALL_MASK, "", nullptr);
    if (!own) return {};
    const std::string name = nl_langinfo_l(_NL_ADDRESS_COUNTRY_NAME, own);
    freelocale(own);
    return name;
  }

  std::string System() const override {
    constexpr std::string_view kKey = "PRETTY_NAME=";
    std::ifstream about("/etc/os-release");
    for (std::string line; std::getline(about, line);) {
      if (!line.starts_with(kKey)) continue;
      std::erase(line, '"');
      return line.substr(kKey.size());
    }
    return Platform::System();
  }

  int Resolution() const override { return 100; }  // its card is made for its display
  void KeepSystemSleep() override { SDL_EnableScreenSaver(); }

  void Notify(const NotificationInfo& notification) override {
    Log::Info("a phone would notify at {0} UTC: {1}", notification.fireTime.seconds, notification.explain);
  }
  void CancelAllNotifications() override {}

  std::string FetchExpansionFile() override { return "0"; }

  void OpenUrl(std::string_view address) override {
    if (!address.starts_with("https://") && !address.starts_with("http://")) {
      Log::Warning("not a web address: {0}", address);
    } else if (SDL_OpenURL(std::string(address).c_str()) != 0) {
      Log::Error("no browser opens {0}: {1}", address, SDL_GetError());
    }
  }
  void CopyText(std::string_view text) override { SDL_SetClipboardText(std::string(text).c_str()); }
};
}  // namespace

std::unique_ptr<Platform> MakeDesktopPlatform() { return std::make_unique<DesktopPlatform>(); }
