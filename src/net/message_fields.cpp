#include "net/message_fields.h"

#include <google/protobuf/descriptor.h>

#include "net/messages/records.pb.h"
#include "net/result_codes.h"

using google::protobuf::Message;

std::uint32_t GetResult(const Message& reply) {
  const auto* field = reply.GetDescriptor()->FindFieldByName("result");
  return field ? reply.GetReflection()->GetUInt32(reply, field) : SUCCESSED;
}

void SetResult(Message& reply, std::uint32_t result) {
  const auto* field = reply.GetDescriptor()->FindFieldByName("result");
  if (field) reply.GetReflection()->SetUInt32(&reply, field, result);
}

const Messages::PlayerAttrUpdate* FindAttrUpdate(const Message& reply) {
  const auto* field = reply.GetDescriptor()->FindFieldByName("attrUpdate");
  if (!field || !reply.GetReflection()->HasField(reply, field)) return nullptr;
  return static_cast<const Messages::PlayerAttrUpdate*>(&reply.GetReflection()->GetMessage(reply, field));
}

Messages::PlayerAttrUpdate* MutableAttrUpdate(Message& reply) {
  const auto* field = reply.GetDescriptor()->FindFieldByName("attrUpdate");
  if (!field) return nullptr;
  return static_cast<Messages::PlayerAttrUpdate*>(reply.GetReflection()->MutableMessage(&reply, field));
}
