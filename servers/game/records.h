#pragma once
#include <google/protobuf/message.h>

#include <concepts>
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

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
//
// Players keep their records from version to version. So a type keeps its name, and a field its own; a later field has
// the default that is right for records without it. tests/servers/kept_records.json has one of each.
class GameRecords {
 public:
  template <class T>
  T& Of() {
    if (!kIsKnown<T>) throw std::logic_error("two records are named " + std::string(TypeName<T>()));
    return static_cast<OpenAs<T>&>(OpenNamed(TypeName<T>())).value;
  }

  bool HasChanged() const;
  void Keep();
  void Forget() { open_.clear(); }

  // All of them as an object of JSON, changes included; and back.
  std::string Write() const;
  void Read(const JsonValue& records);

  static std::vector<std::string_view> Names();  // of all types that the program keeps
  void OpenAll();                                // as Of does for each of these types

 private:
  struct Open {
    virtual ~Open() = default;
    virtual bool Read(std::string_view text) = 0;
    virtual std::string Write() const = 0;
    std::string before;
  };

  template <class T>
  struct OpenAs final : Open {
    static std::unique_ptr<Open> Make() { return std::make_unique<OpenAs>(); }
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

  // How a record of each type is made. Types enter themselves before the program begins.
  using Kinds = std::map<std::string_view, std::unique_ptr<Open> (*)()>;
  static Kinds& AllKinds();
  template <class T>
  inline static const bool kIsKnown = AllKinds().emplace(TypeName<T>(), &OpenAs<T>::Make).second;

  Open& OpenNamed(std::string_view name);

  std::map<std::string, std::string> texts_;
  std::map<std::string, std::unique_ptr<Open>, std::less<>> open_;
};
