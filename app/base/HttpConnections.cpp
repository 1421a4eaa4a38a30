#include "app/base/HttpConnections.h"

#include "app/base/SharedObject.h"

#include <QNetworkAccessManager>
#include <QNetworkCookieJar>

namespace mirovo::http {

namespace {

constexpr auto RouteInterval = 1s;

/// All managers, as its children. It goes, and their threads with them, just before the application takes down TLS:
/// a connection that is still closing then would crash.
QObject* parentOfManagers() {
    static QPointer<QObject> parent;
    if (!parent) {
        parent = new QObject;
        qAddPostRoutine([] { delete parent; });
    }
    return parent;
}

Connections::Manager makeManager() {
    static const auto cookies = makeSharedObject<QNetworkCookieJar>();
    const Connections::Manager manager = makeSharedObject<QNetworkAccessManager>(parentOfManagers());
    // It takes the jar for its own.
    manager->setCookieJar(cookies.get());
    cookies->setParent(QCoreApplication::instance());
    return manager;
}

} // namespace

std::shared_ptr<Connections> Connections::to(const QString& host) {
    static std::map<QString, std::weak_ptr<Connections>> all;
    std::erase_if(all, [](const auto& entry) { return entry.second.expired(); });
    std::shared_ptr<Connections> connections = all[host].lock();
    if (!connections)
        all[host] = connections = std::make_shared<Connections>(host);
    return connections;
}

Connections::Connections(const QString& host) : _host(host) {
    followRoute();
    _timer = MainQueue::every(RouteInterval, [this] { followRoute(); });
}

Connections::Manager Connections::manager(bool forPictures) {
    followRoute();
    Manager& manager = _managers.at(forPictures);
    if (!manager)
        manager = makeManager();
    return manager;
}

void Connections::followRoute() {
    if (!_route && _lookup.isDisposed()) {
        _lookup = addressesOf(_host).listen([this](const QList<QHostAddress>& server) {
            if (!server.isEmpty())
                _route.emplace(server);
        });
    }
    const auto change = _route ? _route->look() : RouteWatch::Change::None;
    if (change == RouteWatch::Change::None)
        return;
    _managers = {};
    _changes.send(change);
}

} // namespace mirovo::http
