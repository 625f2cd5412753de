#pragma once
#include <google/protobuf/message.h>

#include <concepts>
#include <map>
#include <memory>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/files.h"
#include "base/json.h"
#include "base/type_name.h"
#include "net/message_json.h"

// What the features of the game server keep beside the players' own state: a record for each that needs one, often a
// reply of the feature, or a struct with JSON_FIELDS. A record begins empty when it is first asked for, and is known by
// the name of its type.
//
//   auto& mails = *caller.own.Of<MailGetResponse>().mutable_maillist();
//
// What a command changes here counts once Keep is called; Forget takes it back.
class GameRecords {
 public:
  template <class T>
  T& Of() {
    (void)kIsKnown<T>;
    const std::string name(TypeName<T>());
    std::unique_ptr<Open>& open = open_[name];
    if (!open) {
      auto record = std::make_unique<OpenAs<T>>();
      const auto text = texts_.find(name);
      if (text != texts_.end() && !record->Read(text->second)) throw FileError("the record " + name + " is damaged");
      record->before = record->Write();
      open = std::move(record);
    }
    auto* record = dynamic_cast<OpenAs<T>*>(open.get());
    if (!record) throw std::logic_error("two records are named " + name);
    return record->value;
  }

  bool HasChanged() const;
  void Keep();
  void Forget() { open_.clear(); }

  // Of all types that the program keeps.
  static std::set<std::string_view>& Names() {
    static std::set<std::string_view> names;
    return names;
  }

  // All of them as an object of JSON, changes included; and back.
  std::string Write() const;
  void Read(const JsonValue& records);

 private:
  template <class T>
  inline static const bool kIsKnown = Names().insert(TypeName<T>()).second;

  struct Open {
    virtual ~Open() = default;
    virtual bool Read(std::string_view text) = 0;
    virtual std::string Write() const = 0;
    std::string before;
  };

  template <class T>
  struct OpenAs final : Open {
    bool Read(std::string_view text) override {
      if constexpr (std::derived_from<T, google::protobuf::Message>) {
        return ReadMessageJson(text, value);
      } else {
        return ReadJson(text, value);
      }
    }
    std::string Write() const override {
      if constexpr (std::derived_from<T, google::protobuf::Message>) {
        return WriteMessageJson(value);
      } else {
        return WriteJson(value);
      }
    }
    T value{};
  };

  std::map<std::string, std::string> texts_;
  std::map<std::string, std::unique_ptr<Open>> open_;
};
