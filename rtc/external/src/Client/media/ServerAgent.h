#pragma once

#include "rtc/external/src/Client/media/SessionHost.h"

namespace Client {

/// An agent that a session has from its host. It is given back, and its connection ended, with the last handle.
class ServerAgent final : public virtual Common::Shared {
public:
    /// Empty when `objectId` is invalid.
    static Common::Handle<ServerAgent> create(const Common::Handle<SessionHost>& host, const Common::String& objectId);
    ServerAgent(Common::Handle<SessionHost> host, Common::Handle<Common::ObjectAgent> agent);
    ~ServerAgent() override;

    const Common::Handle<Common::ObjectAgent>& agent() const { return _agent; }

private:
    const Common::Handle<SessionHost> _host;
    const Common::Handle<Common::ObjectAgent> _agent;
};

} // namespace Client
