#pragma once
#include <google/protobuf/message.h>

#include <map>
#include <memory>
#include <string>
#include <utility>

#include "base/files.h"
#include "net/message_json.h"

// What the server keeps of a player beyond what it tells at the start of the game: a message for each feature that
// needs one, often its own reply. A feature begins with an empty one.
//
//   on.Command<MailDelete>([](Player& player, KeptRecords& records, const MailDeleteRequest& request, ...) {
//     auto& mails = *records.Of<MailGetResponse>().mutable_maillist();
class KeptRecords {
 public:
  explicit KeptRecords(std::string path) : path_(std::move(path)) {}  // of the player's files, without their ending

  template <class Kept>
  Kept& Of() {
    const std::string& name = Kept::descriptor()->name();
    Record& record = records_[name];
    if (!record.message) {
      record.message = std::make_unique<Kept>();
      record.text = ReadFile(File(name)).value_or("");
      if (!record.text.empty() && !ReadMessageJson(record.text, *record.message)) {
        throw FileError(File(name) + " is damaged");
      }
    }
    return static_cast<Kept&>(*record.message);
  }

  void Save() const {
    for (const auto& [name, record] : records_) {
      const std::string text = record.message ? WriteMessageJson(*record.message) : record.text;
      if (text != record.text) WriteFile(File(name), text);
    }
  }

 private:
  struct Record {
    std::unique_ptr<google::protobuf::Message> message;
    std::string text;  // as it stands in the file
  };
  std::string File(const std::string& name) const { return path_ + '.' + name + ".json"; }

  std::string path_;
  std::map<std::string, Record> records_;
};
