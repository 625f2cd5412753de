#include "core/password_store.h"

#include <libsecret/secret.h>

#include <thread>

#include "base/log.h"

std::future<std::string> PasswordStore::Ask(std::string account) {
  std::promise<std::string> answer;
  answer.set_value(passwords_[account]);
  return answer.get_future();
}

namespace {
constexpr const char* kAccount = "account";

const SecretSchema& Schema() {
  static const SecretSchema schema = [] {
    SecretSchema made{};
    made.name = "duskward.Login";
    made.attributes[0] = {kAccount, SECRET_SCHEMA_ATTRIBUTE_STRING};
    return made;
  }();
  return schema;
}

void LogFailure(GError* error) {
  if (!error) return;
  Log::Info("the system keeps no passwords: {0}", error->message);
  g_error_free(error);
}

// Nothing waits for the threads, not even the end of the client: the store may be asking the player to unlock it.
class SystemPasswords final : public PasswordStore {
 public:
  void Keep(std::string account, std::string password) override {
    std::thread([account = std::move(account), password = std::move(password)] {
      GError* error = nullptr;
      const std::string label = "Duskward: " + account;
      secret_password_store_sync(&Schema(), SECRET_COLLECTION_DEFAULT, label.c_str(), password.c_str(), nullptr, &error,
                                 kAccount, account.c_str(), nullptr);
      LogFailure(error);
    }).detach();
  }

  std::future<std::string> Ask(std::string account) override {
    std::promise<std::string> answer;
    std::future<std::string> future = answer.get_future();
    std::thread([account = std::move(account), answer = std::move(answer)]() mutable {
      GError* error = nullptr;
      gchar* password = secret_password_lookup_sync(&Schema(), nullptr, &error, kAccount, account.c_str(), nullptr);
      LogFailure(error);
      answer.set_value(password ? password : "");
      secret_password_free(password);
    }).detach();
    return future;
  }
};
}  // namespace

std::unique_ptr<PasswordStore> MakeSystemPasswords() { return std::make_unique<SystemPasswords>(); }
