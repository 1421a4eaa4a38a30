#pragma once

#include "Common/Time.h"
#include "rtc/src/Common/runtime/text/ProxyCalls.h"

#include <atomic>
#include <mutex>

namespace Common {

class Adapter;
class AgentManagerI;
class DispatcherManagerI;

/// Its life is in TextDispatcherI.cpp, the calls to the peer in TextOutbound.cpp, the peer's in TextInbound.cpp.
class TextDispatcherI final : public TextDispatcher, public RequestReceiver, public ObjectServer {
public:
    TextDispatcherI(const Handle<DispatcherManagerI>& manager, const String& name, int form,
                    const Handle<TextSender>& sender);
    /// Reads its settings, and starts its adapter if they ask for one.
    void open();

    void close() override;
    bool addProxy(const Handle<TextProxy>& proxy) override;
    bool setChecker(const Handle<TextChecker>& checker) override;
    Handle<ObjectAgent> createAgent(const String& objectId) override;
    bool decodeText(const String& text, long long& tid, bool& isRequest, Handle<IputStream>& stream) override;
    void onRecvRequest(long long tid, const Handle<IputStream>& request, const StrStrMap& transportParams,
                       const Handle<Shared>& userData) override;
    void onRecvReply(long long tid, const Handle<IputStream>& reply) override;
    void onRecvReplyFailed(long long tid, const String& reason) override;

    /// Sends a call to the peer, or fails it. The time-out is as in `ProxyCallI`.
    void forward(const Handle<ServerCall>& call, const String& command, const String& objectId, int timeout);
    AgentManagerI& agents() const;

    void schd();
    void updateStatistics();
    void terminateCalls();

private:
    class Inbound;

    static constexpr const char* InvalidCommand = "proxy-error:invalid cmd";
    static constexpr const char* Terminated = "proxy-error:terminated";

    struct Route {
        String method;
        Handle<TextProxy> proxy;
    };
    struct Counters {
        RateCounter rate;
        long long success = 0;
        long long failed = 0;
    };

    void request(const Handle<ServerCall>& call, const String& command, const Stream& params) override;
    /// Its identity is there only to be found by the locator.
    bool __ex(const Handle<ServerCall>&, const String&, const Handle<IputStream>&) override { return false; }

    void startProxyServer();
    /// Throws for a command without a dot, and `noProxy` when its interface has none.
    Route route(const String& command, const char* noProxy);

    long long enter(const ProxyCallI& call);
    void send(long long tid, const ProxyCallI& call, const String& objectId);
    std::optional<ProxyCallI> takeCall(long long tid, long long Counters::*outcome);
    bool failCall(long long tid, const Exception& failure);

    const Handle<DispatcherManagerI> _manager;
    const String _name;
    const int _form;
    std::atomic<int> _requestTimeout = 180'000;
    Handle<Adapter> _proxyAdapter;
    String _serverName;
    Handle<TextChecker> _checker;

    std::mutex _mutex;
    Handle<TextSender> _sender; ///< empty once it is closed; it can be copied without the lock
    std::map<String, Handle<TextProxy>> _proxies;
    ProxyCalls _calls;
    Counters _out;
    Counters _in;
    long long _inWaiting = 0;
};

} // namespace Common
