#pragma once

#include "Common/Adapter.h"
#include "Common/Connection.h"
#include "peers/cloud/Mischief.h"
#include "peers/cloud/services/CloudState.h"

#include <set>

namespace peers {

/// One address of the cloud, the entry's or a router's. Every request that arrives there passes through it: to an
/// object that is open to all, or, if its token is good, to one of the others.
class Gate final : public Common::RequestReceiver {
public:
    enum Access { Open, LoggedIn };

    /// `adapter` is listening.
    Gate(const Handle<Common::Adapter>& adapter, const Handle<CloudState>& state, const Handle<Mischief>& mischief)
        : _adapter(adapter), _state(state), _mischief(mischief) {}

    /// Serves the ids that begin with the part `name`.
    void add(const String& name, const Handle<Common::ObjectServer>& server, Access access);
    /// How a client reaches `name` here.
    String idOf(const String& name) const { return _adapter->getObjectIdText(name, "client"); }

    void setStopped(bool stopped);
    void dropConnections();

private:
    struct Object {
        Handle<Common::ObjectServer> server;
        Access access;
    };

    void request(const Call& call, const String& command, const Common::Stream& params) override;
    bool admit(const Handle<Common::Connection>& connection);
    void serve(const Call& call, const String& command, const Handle<Common::IputStream>& params);
    Object find(const String& objectId) const;

    const Handle<Common::Adapter> _adapter;
    const Handle<CloudState> _state;
    const Handle<Mischief> _mischief;

    mutable std::mutex _mutex;
    std::map<String, Object> _objects;
    std::set<Handle<Common::Connection>> _connections;
    bool _stopped = false;
};

} // namespace peers
