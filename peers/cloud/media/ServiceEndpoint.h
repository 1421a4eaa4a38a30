#pragma once

#include "peers/cloud/media/MediaEndpoint.h"
#include "rtc/external/src/Client/media/MediaCarrier.h"

namespace peers {

/// An endpoint where the session ends: a service of the cloud, such as a room, has the other end of its streams.
class ServiceEndpoint final : public MediaEndpoint {
public:
    /// The service. No lock is held while it is called. It is held until the endpoint is closed.
    class Listener : public virtual Common::Shared {
    public:
        /// `param` is that of the client's `connect`.
        virtual bool admits(const Common::String& /*param*/) { return true; }
        /// Once, before the client hears of it: the time to open streams.
        virtual void onConnected(ServiceEndpoint& endpoint) = 0;
        /// Once, released by the client or closed here; the streams are closed.
        virtual void onClosed(ServiceEndpoint& /*endpoint*/) {}
    };

    ServiceEndpoint(Setup setup, Common::Handle<Listener> listener,
                    const Common::Handle<Common::Application>& application);

    /// The listener of a datagram stream runs on the cloud's poll thread and must not block.
    Client::StreamTable& streams() const { return _carrier->streams(); }

private:
    Common::Handle<Common::DataReceiver> receiver() override { return _carrier; }
    bool admits(const Common::String& param) override;
    void onWayChanged(Way way, bool isUp) override;
    void onConnected() override;
    void onSchedule() override { _carrier->schedule(); }
    void onClosed() override;

    Common::Handle<Listener> _listener;
    const Common::Handle<Client::MediaCarrier> _carrier;
};

} // namespace peers
