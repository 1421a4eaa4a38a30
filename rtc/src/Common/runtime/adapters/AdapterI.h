#pragma once

#include "Common/Adapter.h"
#include "rtc/src/Common/transport/Upcalls.h"

#include <atomic>
#include <map>
#include <mutex>

namespace Common {

class AdapterEndpoinI;
class AdapterManagerI;
class AgentAsync;
class NetSender;

class AdapterI final : public Adapter, public RequestRouter {
public:
    /// Without a name it is a client adapter, which listens nowhere and publishes nothing.
    AdapterI(const Handle<AdapterManagerI>& manager, const String& name, bool direct);

    void setLocalCall(bool local) override { _localCall = local; }
    bool addServer(const String& identity, const Handle<ObjectServer>& server, bool publish) override;
    void removeServer(const String& identity) override;
    bool addServerLocator(const String& category, const Handle<ServerLocator>& locator, bool publish) override;
    void removeServerLocator(const String& category) override;
    void setRequestReceiver(const Handle<RequestReceiver>& receiver) override { _requestReceiver = receiver; }
    void setDataReceiver(const Handle<DataReceiver>& receiver, bool inProcessor) override;
    String getName() override { return _fullName; }
    String getObjectIdText(const String& identity, const String& selector) override;
    String getObjectIdText(const ObjectId& id, const String& selector) override;
    void getEndpoints(EndpointVec& out) override { out = listeningEndpoints(); }
    String getReplicaAdapterId(int index) override;
    String getReplicaObjectIdText(int index, const String& identity) override;
    String getReplicaObjectIdText(int index, const ObjectId& id) override;
    void processRequest(const String& command, const Stream& params, const Handle<CallParams>& callParams,
                        const Handle<ResultReceiver>& receiver) override;
    bool activate(int publishDelay) override;
    void deactivate() override;

    void onRecvRequest(const ObjectId& id, const Handle<ServerCallI>& call) override;

    /// Serves the call of an agent of the same application.
    void localCall(const ObjectId& id, const Handle<AgentAsync>& async, const String& command, const Stream& params,
                   StrStrMap callParams, const Handle<Shared>& userData);
    bool takesLocalCalls() const { return _localCall; }

    /// Sets up the connection to a peer that one of its endpoints has accepted.
    void adopt(ConnectionI& connection, const Handle<NetSender>& sender);
    AdapterManagerI& manager() const { return *_manager.get(); }

    /// Reads its settings again, listens where it should but doesn't, and publishes.
    void updateStatistics();
    /// Stops listening and lets its servers go, for good.
    void close();

    /// While the locator hasn't answered the last publication.
    std::atomic<bool> publishing = false;

private:
    enum State { Inactive, Active, Closed };
    enum Change { Unchanged, Changed, Invalid };

    template <class T>
    using ByName = std::map<String, Handle<T>>;

    template <class T>
    bool add(ByName<T>& table, StrSet& published, const String& name, const Handle<T>& entry, bool publish);
    template <class T>
    void remove(ByName<T>& table, StrSet& published, const String& name);
    template <class T>
    Handle<T> find(const ByName<T>& table, const String& name) const;

    bool isClient() const { return _name.empty(); }
    bool publishesAnything() const;
    String replicaName(int index) const;
    String cloudSuffix() const;

    Change checkEndpoints();
    void closeEndpoints();
    void stopListening(State next);
    EndpointVec listeningEndpoints() const;
    void updateAdapter();

    const Handle<AdapterManagerI> _manager;
    const String _name;
    const String _fullName;
    const bool _direct;

    std::atomic<State> _state = Inactive;
    std::atomic<bool> _localCall = true;
    Handle<RequestReceiver> _requestReceiver;
    std::atomic<unsigned> _publishFromTicks = 0;
    std::atomic<unsigned> _publications = 0; ///< since the endpoints changed

    // For accepted connections.
    std::atomic<int> _idleTimeout = -1;
    std::atomic<int> _sendBufBytes = 0;
    std::atomic<int> _recvBufBytes = 0;
    Handle<DataReceiver> _dataReceiver;
    std::atomic<bool> _dataInProcessor = false;

    mutable std::mutex _serversMutex;
    ByName<ObjectServer> _servers;
    ByName<ServerLocator> _locators;
    StrSet _publishedIdentities;
    StrSet _publishedCategories;

    mutable std::mutex _endpointsMutex; ///< also held for a change of state
    String _endpointsText;
    bool _endpointsTextIsValid = true;
    std::vector<Handle<AdapterEndpoinI>> _endpoints;
};

} // namespace Common
