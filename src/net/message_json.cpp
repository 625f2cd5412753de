#include "net/message_json.h"

#include <google/protobuf/util/json_util.h>

#include <memory>
#include <utility>

#include "base/json.h"
#include "base/text.h"

namespace {
using google::protobuf::Descriptor;
using google::protobuf::FieldDescriptor;

// The same object with the keys spelled as the message declares them, and without those that it does not know.
JsonValue WithDeclaredKeys(const JsonValue& value, const Descriptor& type) {
  JsonValue named = JsonValue::Object();
  for (const auto& [key, member] : value.Members()) {
    for (int i = 0; i < type.field_count(); ++i) {
      const FieldDescriptor& field = *type.field(i);
      if (!SameInAnyCase(field.name(), key)) continue;
      if (!field.message_type()) {
        named.Set(field.name(), member);
      } else if (member.IsList()) {
        JsonValue list = JsonValue::List();
        for (const JsonValue& item : member.Items()) list.Add(WithDeclaredKeys(item, *field.message_type()));
        named.Set(field.name(), std::move(list));
      } else if (!member.IsNull()) {
        named.Set(field.name(), WithDeclaredKeys(member, *field.message_type()));
      }
    }
  }
  return named;
}
}  // namespace

bool ReadMessageJson(std::string_view text, google::protobuf::Message& message) {
  JsonValue document;
  if (!ReadJson(text, document) || !document.IsObject()) return false;
  const std::unique_ptr<google::protobuf::Message> read(message.New());
  const std::string named = WriteJson(WithDeclaredKeys(document, *message.GetDescriptor()));
  if (!google::protobuf::util::JsonStringToMessage(named, read.get()).ok()) return false;
  message.GetReflection()->Swap(&message, read.get());
  return true;
}

std::string WriteMessageJson(const google::protobuf::Message& message) {
  google::protobuf::util::JsonPrintOptions options;
  options.add_whitespace = true;
  options.preserve_proto_field_names = true;
  std::string text;
  google::protobuf::util::MessageToJsonString(message, &text, options);
  return text;
}
