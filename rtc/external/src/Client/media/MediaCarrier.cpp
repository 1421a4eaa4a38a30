#include "rtc/external/src/Client/media/MediaCarrier.h"

using namespace Common;

namespace Client {

// The selector keeps its handle to this, so the count doesn't fall back to 0.
MediaCarrier::MediaCarrier(Role role, Handle<Application> application, Handle<NetDriver> netDriver)
    : _selector(_driver.createSelector(this, /*readSwap=*/role == Role::Client, /*writeSwap=*/true)),
      _streams(_selector, std::move(application), std::move(netDriver)) {}

void MediaCarrier::addOutlet(int path, Handle<Outlet> outlet, const String& protocol) {
    _outlets[path] = std::move(outlet);
    if (!_selector->addPath(path, protocol))
        _outlets[path].reset();
}

void MediaCarrier::removePath(int path) {
    _selector->removePath(path);
    _outlets[path].reset();
}

void MediaCarrier::close() {
    _selector->close();
    for (Handle<Outlet>& outlet : _outlets)
        outlet.reset();
}

void MediaCarrier::onSendPacket(const Mpath::MpathHeader& header, Stream body) {
    if (const Handle<Outlet> outlet = _outlets[header.path]) {
        header.putBefore(body);
        outlet->send(std::move(body));
    }
}

void MediaCarrier::onRecvData(const Handle<Connection>&, const Stream& packet) {
    Stream body = packet;
    if (const auto header = Mpath::MpathHeader::takeFrom(body))
        _selector->onRecv(*header, std::move(body));
}

void MediaCarrier::onRecvPacket(int, unsigned char index, const Stream& data) {
    _streams.recvData(index, data);
}

} // namespace Client
