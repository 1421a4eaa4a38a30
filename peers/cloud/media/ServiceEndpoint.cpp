#include "peers/cloud/media/ServiceEndpoint.h"

using Client::MediaCarrier;
using Common::Handle;

namespace peers {

ServiceEndpoint::ServiceEndpoint(Setup setup, Handle<Listener> listener, const Handle<Common::Application>& application)
    : MediaEndpoint(std::move(setup)), _listener(std::move(listener)),
      _carrier(Common::makeHandle<MediaCarrier>(MediaCarrier::Role::Server, application, application->getNetDriver())) {
}

bool ServiceEndpoint::admits(const Common::String& param) {
    const Handle<Listener> listener = _listener;
    return listener && listener->admits(param);
}

void ServiceEndpoint::onWayChanged(Way way, bool isUp) {
    const int path = way == EndpointWay ? Client::PathEndpoint : Client::PathContent;
    if (isUp)
        _carrier->addPath(path, Handle(&leg(way)), leg(way).connection()->getProtocol());
    else
        _carrier->removePath(path);
}

void ServiceEndpoint::onConnected() {
    if (const Handle<Listener> listener = _listener)
        listener->onConnected(*this);
}

void ServiceEndpoint::onClosed() {
    _carrier->close();
    streams().closeAll();
    if (const Handle<Listener> listener = std::move(_listener))
        listener->onClosed(*this);
}

} // namespace peers
