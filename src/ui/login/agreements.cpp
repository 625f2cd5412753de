#include "ui/login/agreements.h"

#include <string_view>

#include "config/tables/loginlink.h"
#include "core/platform.h"
#include "ui/login/sdk_interface.h"

namespace {
void Open(std::string_view LoginlinkData::*page) {
  const auto links = GetConfigDic<LoginlinkData>().Find(SdkInterface::Instance().channelId());
  if (links) Platform::Instance().OpenUrl((*links).*page);
}
}  // namespace

void Agreements::OpenUserAgreement() { Open(&LoginlinkData::userAgreenment); }
void Agreements::OpenPrivacyPolicy() { Open(&LoginlinkData::privacyAgreement); }
