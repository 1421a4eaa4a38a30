#pragma once

#include "Common/ObjectAgent.h"
#include "Common/ObjectId.h"
#include "rtc/src/Common/runtime/agents/AgentCallI.h"

#include <atomic>
#include <map>
#include <mutex>
#include <optional>

namespace Common {

class AdapterI;
class AgentManagerI;

/// The agent whose calls go over connections, or straight to an adapter of the same application.
class ObjectAgentI final : public ObjectAgent {
public:
    /// With a connection, every call goes over that one.
    ObjectAgentI(const Handle<AgentManagerI>& manager, const ObjectId& id, const Handle<ConnectionI>& connection);
    ~ObjectAgentI() override;

    Handle<Connection> getConnection() override;
    void setTimeout(int seconds) override;
    void setNetworkErrorRetry(int seconds) override;
    void setRqstRandom(bool random) override { changeListSetting(_rqstRandom, random); }
    void setUrgent(bool urgent) override { _urgent = urgent; }
    void setConnCache(bool shared) override { changeListSetting(_connCache, shared); }
    void cancelRqsts() override;
    bool setRouter(const Handle<ObjectAgent>& router) override;
    void setParams(const Handle<CallParams>& params) override { _params = params; }
    void setAgentListener(const Handle<AgentListener>& listener) override { _listener = listener; }
    unsigned getLastTicks() override { return _lastCallTicks; }
    Handle<VerList> getVerList(const String& command) override;
    int callSync(const String& command, const Handle<OputStream>& request, Handle<IputStream>& reply,
                 const Handle<CallParams>& params) override;
    void callAsync(const Handle<AgentAsync>& async, const String& command, const Handle<OputStream>& request,
                   const Handle<CallParams>& params, const Handle<Shared>& userData) override;

    // For its calls.
    AgentManagerI& manager() const { return *_manager.get(); }
    const ObjectId& id() const { return _id; }
    const String& idText() const { return _idText; }
    const Handle<ConnectionI>& boundConnection() const { return _boundConnection; }
    Handle<ObjectAgentI> router() const { return _router; }
    unsigned timeout() const { return _timeout; }
    unsigned networkErrorRetry() const { return _networkErrorRetry; }
    bool isUrgent() const { return _urgent; }
    Handle<AgentListener> listener() const { return _listener; }
    /// What a call with these parameters of its own sends ahead.
    StrStrMap callParams(const Handle<CallParams>& own) const;
    /// When the requests were canceled, if they are. A cancellation that has had its hour is told once more.
    std::optional<unsigned> cancelTicks();
    /// The id's own endpoints, else what a locator knows.
    Handle<EndpointList> getEndpointList();
    void setConnection(const Handle<ConnectionI>& connection);
    void setVerList(const String& command, std::vector<short> versions);

    /// Lets an outdated endpoint list and a released connection go.
    void dropStale();

private:
    void announce(const String& command);
    void call(const Handle<AgentAsync>& async, const String& command, const Handle<OputStream>& request,
              const Handle<CallParams>& params, const Handle<Shared>& userData, AgentCallI::Delivery delivery);
    void changeListSetting(bool& setting, bool value);
    Handle<EndpointList> makeOwnEndpointList(bool shared, bool random) const;

    const Handle<AgentManagerI> _manager;
    const ObjectId _id;
    const String _idText;
    const Handle<ConnectionI> _boundConnection;
    const Handle<AdapterI> _localAdapter;

    std::atomic<unsigned> _timeout;
    std::atomic<unsigned> _networkErrorRetry = 0;
    std::atomic<bool> _urgent = false;
    std::atomic<unsigned> _cancelTicks = 0;
    std::atomic<unsigned> _lastCallTicks;
    Handle<ObjectAgentI> _router;
    Handle<CallParams> _params;
    Handle<AgentListener> _listener;

    std::mutex _mutex;
    bool _rqstRandom = true;
    bool _connCache = true;
    std::map<String, std::vector<short>> _versions;
    Handle<EndpointList> _endpoints; ///< changed under the lock, copied without
    Handle<ConnectionI> _connection;
};

} // namespace Common
