#pragma once

#include "Common/Connection.h"
#include "rtc/external/src/Client/media/StreamTable.h"
#include "rtc/external/src/Mpath/MpathDriver.h"

namespace Client {

/// What carries which of the selector's paths.
enum PathNumber : int {
    PathEndpoint = 0,
    PathPeerContent = 1, ///< the endpoint's connection again, towards the other party's content path
    PathContent = 2,
    PathP2p = 3,
};

/// The data's way through one end of a session: from the streams through the selector to the paths, and back. It is
/// the data receiver of whatever carries a path. Any thread may use it. It lives until it is closed.
class MediaCarrier final : public Common::DataReceiver, public Mpath::MpathListener {
public:
    enum class Role { Client, Server };

    MediaCarrier(Role role, Common::Handle<Common::Application> application,
                 Common::Handle<Common::NetDriver> netDriver);

    /// `wire` is anything that has `sendData(Stream)`.
    template <class Wire>
    void addPath(int path, Common::Handle<Wire> wire, const Common::String& protocol) {
        addOutlet(path, Common::makeHandle<WireOutlet<Wire>>(std::move(wire)), protocol);
    }
    void removePath(int path);

    /// To be called often, for the selector's reports.
    void schedule() { _driver.schedule(); }
    /// Ends all paths; the streams stay until they are closed.
    void close();

    Mpath::MpathSelector& selector() const { return *_selector; }
    StreamTable& streams() { return _streams; }

    using DataReceiver::onRecvData;
    void onRecvData(const Common::Handle<Common::Connection>&, const Common::Stream& packet) override;

private:
    struct Outlet : virtual Common::Shared {
        virtual void send(Common::Stream packet) = 0;
    };

    template <class Wire>
    struct WireOutlet final : Outlet {
        explicit WireOutlet(Common::Handle<Wire> wire) : wire(std::move(wire)) {}
        void send(Common::Stream packet) override { wire->sendData(std::move(packet)); }
        const Common::Handle<Wire> wire;
    };

    void addOutlet(int path, Common::Handle<Outlet> outlet, const Common::String& protocol);
    void onSendPacket(const Mpath::MpathHeader& header, Common::Stream body) override;
    void onRecvPacket(int path, unsigned char index, const Common::Stream& data) override;

    Mpath::MpathDriver _driver;
    const Common::Handle<Mpath::MpathSelector> _selector;
    StreamTable _streams;
    std::array<Common::Handle<Outlet>, Mpath::PathCount> _outlets;
};

} // namespace Client
