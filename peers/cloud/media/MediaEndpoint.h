#pragma once

#include "peers/cloud/media/MediaLeg.h"
#include "peers/cloud/services/CloudState.h"
#include "rtc/external/src/Endpoint/Endpoint.h"

#include <array>
#include <optional>

namespace peers {

/// How an endpoint tells its session to carry the media.
struct MediaOptions {
    bool directContent = true;
    bool p2p = false; ///< between two clients only
    Common::String pathFactors = {};
};

/// The cloud's end of one client's media session; what lies behind it is up to the derived class. Its object id is
/// all that a client needs to connect. Any thread may use it. MediaService makes it, and keeps it until it is closed.
class MediaEndpoint : public Common::Serves<Endpoint::EndpointServer, Endpoint::P2pEndpointServer> {
public:
    enum Way { EndpointWay, ContentWay };

    struct Setup {
        Common::String objectId;
        Common::String contentId; ///< of the content service
        MediaOptions options;
    };

    const Common::String& objectId() const { return _setup.objectId; }
    MediaLeg& leg(Way way) const { return *_legs[way]; }

    /// Ends the client's connections and refuses it from now on. The client's release does that too.
    void close();
    bool isClosed() const;
    /// What the client reported with its release.
    std::optional<Endpoint::EndpointStatistics> releasedWith() const;

    // For MediaService.
    void schedule();
    /// Without `keys`, only a client that has shown them before is let in.
    bool connectContent(const Common::Handle<Common::Connection>& connection, const Common::StrSet* keys);

protected:
    explicit MediaEndpoint(Setup setup) : _setup(std::move(setup)) {}

    const MediaOptions& options() const { return _setup.options; }

    /// Takes the client's datagrams.
    virtual Common::Handle<Common::DataReceiver> receiver() = 0;
    /// Asked at every connect; the parameter is that of the session's `connect`.
    virtual bool admits(const Common::String& /*param*/) { return true; }
    /// With the lock held.
    virtual void onWayChanged(Way, bool /*isUp*/) {}
    /// Called once, when the client has first connected.
    virtual void onConnected() {}
    virtual void onSchedule() {}
    /// Called once, when the endpoint closes.
    virtual void onClosed() = 0;

private:
    using Call = Common::Handle<Common::ServerCall>;

    bool connect(const Call& call, const Common::String& param, const Common::StrSet&, const Common::StrStrMap&,
                 Common::StrSet& contentKeys, Common::StrStrMap& settings) override;
    bool reconnect(const Call& call) override;
    bool release(const Call& call, const Endpoint::EndpointStatistics& statistics) override;

    /// With the lock held.
    bool attach(Way way, const Common::Handle<Common::Connection>& connection);
    void end(const Common::Handle<Common::Connection>& spared);

    const Setup _setup;
    const Common::String _contentKey = makeSecret();
    const std::array<Common::Handle<MediaLeg>, 2> _legs{Common::makeHandle<MediaLeg>(), Common::makeHandle<MediaLeg>()};

    mutable std::mutex _mutex;
    bool _closed = false;
    std::array<bool, 2> _wasConnected{};
    std::optional<Endpoint::EndpointStatistics> _releasedWith;
};

} // namespace peers
