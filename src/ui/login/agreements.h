#pragma once

// The pages of what players agree to. Each distributor has its own; one without any opens nothing.
namespace Agreements {

void OpenUserAgreement();
void OpenPrivacyPolicy();

}  // namespace Agreements
