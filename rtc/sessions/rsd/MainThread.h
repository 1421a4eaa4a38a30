#pragma once

#include "Common/Result.h"
#include "rtc/external/src/Client/Client.h"

#include <functional>
#include <memory>

// Answers and messages arrive on the RPC framework's threads, and everything is decided on the main thread. These hand
// them over, in order. An `owner` is something that ends on the main thread; once it has, nothing more is run, so the
// function may capture the owner's `this`.
namespace rtc {

void performOnMain(std::weak_ptr<void> owner, std::function<void()> work);

using Reply = Common::Handle<Common::IputStream>;

/// For an agent's `_begin`. `onResult` decodes with the operation's `_end`, after which Common::getLastReason tells why
/// the call failed. `agent` is kept until the call ends.
Common::Handle<Common::AgentAsync> completion(std::weak_ptr<void> owner, std::shared_ptr<const void> agent,
                                              std::function<void(int result, const Reply& reply)> onResult);

/// Receives the client's messages of one name for as long as it lives. Offline ones go to `handler` too, unless
/// they have one of their own.
class MessageSubscription {
public:
    using Handler = std::function<void(const Common::StrStrMap& params, const Common::Stream& data)>;

    MessageSubscription(const char* name, Handler handler, Handler offlineHandler = {});
    ~MessageSubscription();
    MessageSubscription(const MessageSubscription&) = delete;
    MessageSubscription& operator=(const MessageSubscription&) = delete;

    /// False when there was no client, or the name was taken.
    explicit operator bool() const { return bool(_client); }

private:
    const char* const _name;
    const std::shared_ptr<void> _lifetime = std::make_shared<bool>();
    Common::Handle<Client::Client> _client;
};

} // namespace rtc
