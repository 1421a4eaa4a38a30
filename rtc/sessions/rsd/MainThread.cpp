#include "rtc/sessions/rsd/MainThread.h"

#include "rtc/arc/ArcAccess.h"

using Common::Handle, Common::Stream, Common::String, Common::StrStrMap;

namespace rtc {
namespace {

class Completion final : public Common::AgentAsync {
public:
    using OnResult = std::function<void(int, const Reply&)>;

    Completion(std::weak_ptr<void> owner, std::shared_ptr<const void> agent, OnResult onResult)
        : _owner(std::move(owner)), _agent(std::move(agent)), _onResult(std::move(onResult)) {}

    /// The agent goes along, to be given back on the main thread.
    void cmdResult(int result, const Reply& reply, const Handle<Common::Shared>&) override {
        performOnMain(_owner, [onResult = std::move(_onResult), agent = std::move(_agent), result, reply,
                               reason = Common::getLastReason()] {
            Common::setLastReason(reason);
            onResult(result, reply);
        });
    }

private:
    const std::weak_ptr<void> _owner;
    std::shared_ptr<const void> _agent;
    OnResult _onResult;
};

class Receiver final : public Client::MessageReceiver {
public:
    Receiver(std::weak_ptr<void> owner, MessageSubscription::Handler online, MessageSubscription::Handler offline)
        : _owner(std::move(owner)), _online(std::move(online)), _offline(std::move(offline)) {}

    void onOnlineMessage(const String&, const StrStrMap& params, const Stream& data) override {
        performOnMain(_owner, [handler = _online, params, data] { handler(params, data); });
    }
    void onOfflineMessage(const String&, const StrStrMap& params, const Stream& data) override {
        performOnMain(_owner, [handler = _offline, params, data] { handler(params, data); });
    }

private:
    const std::weak_ptr<void> _owner;
    const MessageSubscription::Handler _online;
    const MessageSubscription::Handler _offline;
};

} // namespace

void performOnMain(std::weak_ptr<void> owner, std::function<void()> work) {
    Zos_ModPerform(ZOS_TASK_MAIN, [owner = std::move(owner), work = std::move(work)] {
        if (const auto alive = owner.lock())
            work();
    });
}

Handle<Common::AgentAsync> completion(std::weak_ptr<void> owner, std::shared_ptr<const void> agent,
                                      std::function<void(int, const Reply&)> onResult) {
    return Common::makeHandle<Completion>(std::move(owner), std::move(agent), std::move(onResult));
}

MessageSubscription::MessageSubscription(const char* name, Handler handler, Handler offlineHandler) : _name(name) {
    const Handle<Client::Client> client = Arc_AcRetainClient();
    if (client && client->addMessageReceiver(name, Common::makeHandle<Receiver>(
                                                       _lifetime, handler, offlineHandler ? offlineHandler : handler)))
        _client = client;
}

MessageSubscription::~MessageSubscription() {
    if (_client)
        _client->removeMessageReceiver(_name);
}

} // namespace rtc
