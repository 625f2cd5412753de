#pragma once
#include <future>
#include <map>
#include <memory>
#include <string>

// Where the player's passwords are kept between two starts, by the account's name. This one only has them in memory: it
// serves tests, play scripts and systems without a store of their own.
class PasswordStore {
 public:
  virtual ~PasswordStore() = default;

  virtual void Keep(std::string account, std::string password) { passwords_[std::move(account)] = std::move(password); }
  // Empty where none is kept. The answer may take as long as the player needs to unlock the store; whoever no longer
  // wants it drops the future.
  virtual std::future<std::string> Ask(std::string account);

 private:
  std::map<std::string, std::string> passwords_;
};

// The system's own, by its Secret Service. Where there is none, or it refuses, nothing is kept.
std::unique_ptr<PasswordStore> MakeSystemPasswords();
