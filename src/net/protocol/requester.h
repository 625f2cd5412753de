#pragma once
#include <google/protobuf/message.h>

#include <functional>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>

#include "base/owner.h"
#include "base/replacements.h"
#include "base/type_name.h"
#include "net/command.h"

// How screens and managers talk to the game server. They derive from Requester, and a request is one call:
//
//   HeroEquipRequest request;                                      // net/messages/hero.pb.h
//   request.set_tplid(hero.id);
//   Send<HeroEquip>(std::move(request), &HeroView::OnEquipped);    // void OnEquipped(const HeroEquipResponse& reply);
//   Send<GetShopInfo>({}, &ShopView::OnShopInfo);
//
// It returns at once. The handler is called some frames later, if the server granted the request; a refusal is shown to
// the player and ends there. By then the player's state has the changes that the reply brought. A handler can take the
// reply, the reply and the request, or nothing. It is dropped with its object; the request itself still goes out.

// A request on its way through the queue (protocol_manager.h).
struct ProtocolRequest {
  using Message = google::protobuf::Message;
  using Handler = std::function<void(void* object, Message& reply, const Message& request)>;

  CommandInfo command;  // isMutex as the sender chose
  std::unique_ptr<Message> data;
  std::unique_ptr<Message> reply;

  WeakPointer object;  // whose method the handler is
  Handler handler;     // or none
  bool hearsRefusals = false;
  // Called before the handler, as long as the object lives, or none. It says whether the handler is wanted at all.
  std::function<bool(bool isGranted)> answered;

  std::string body;     // built when the request first goes out; every resend carries the same bytes
  double sendTime = 0;  // of the last attempt, on the queue's clock
};

// By which scripts can replace what a class does with a reply.
template <class T, class Command>
inline const Replacements::Known kKnownReply{TypeName<T>(), Command::kInfo.name};

class Requester {
 protected:
  // The screen takes no input until the reply, unless isMutex is false.
  template <class Command, class T, class... Parameters>
  void Send(typename Command::Request request, void (T::*handler)(Parameters...),
            bool isMutex = Command::kInfo.isMutex) {
    Queue(Make<Command>(std::move(request), isMutex, handler));
  }

  // Nobody waits for the reply, and a refusal isn't shown.
  template <class Command>
  void Send(typename Command::Request request = {}, bool isMutex = Command::kInfo.isMutex) {
    Queue(Make<Command>(std::move(request), isMutex));
  }

  // The handler is called whatever the result, and passes it to ProtocolManager::ProcessResultCode where it has no
  // answer of its own.
  template <class Command, class T, class... Parameters>
  void SendHearingRefusals(typename Command::Request request, void (T::*handler)(Parameters...)) {
    auto made = Make<Command>(std::move(request), Command::kInfo.isMutex, handler);
    made->hearsRefusals = true;
    Queue(std::move(made));
  }

  // `answered` hears first whether the request was granted; the player has been told of a refusal by then. Where it
  // returns something, false keeps the reply from the handler.
  template <class Command, class T, class Answered, class... Parameters>
  void SendTelling(typename Command::Request request, void (T::*handler)(Parameters...), Answered answered,
                   bool isMutex = Command::kInfo.isMutex) {
    auto made = Make<Command>(std::move(request), isMutex, handler);
    made->answered = [answered = std::move(answered)](bool isGranted) {
      if constexpr (std::is_void_v<std::invoke_result_t<const Answered&, bool>>) {
        answered(isGranted);
        return true;
      } else {
        return answered(isGranted);
      }
    };
    Queue(std::move(made));
  }

 private:
  template <class Command>
  static std::unique_ptr<ProtocolRequest> Make(typename Command::Request request, bool isMutex) {
    if constexpr (requires { Command::SetConstants(request); }) Command::SetConstants(request);
    auto made = std::make_unique<ProtocolRequest>();
    made->command = {Command::kInfo.name, isMutex};
    made->data = std::make_unique<typename Command::Request>(std::move(request));
    made->reply = std::make_unique<typename Command::Response>();
    return made;
  }

  template <class Command, class T, class... Parameters>
  std::unique_ptr<ProtocolRequest> Make(typename Command::Request request, bool isMutex,
                                        void (T::*handler)(Parameters...)) {
    auto made = Make<Command>(std::move(request), isMutex);
    made->object = WeakPointer(life_.Life(), static_cast<T*>(this));
    made->handler = [handler](void* object, google::protobuf::Message& reply, const google::protobuf::Message& data) {
      const auto call = [&] {
        T& self = *static_cast<T*>(object);
        auto& response = static_cast<typename Command::Response&>(reply);
        if constexpr (sizeof...(Parameters) == 2) {
          (self.*handler)(response, static_cast<const typename Command::Request&>(data));
        } else if constexpr (sizeof...(Parameters) == 1) {
          (self.*handler)(response);
        } else {
          (self.*handler)();
        }
      };
      if (const auto* replaced = Replacements::Find(kKnownReply<T, Command>)) {
        (*replaced)(Args(), call);
      } else {
        call();
      }
    };
    return made;
  }

  static void Queue(std::unique_ptr<ProtocolRequest> request);

  Owner life_;
};
