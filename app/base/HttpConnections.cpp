#include "app/base/HttpConnections.h"

#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QNetworkCookieJar>
#include <QPointer>

namespace mirovo::http {

namespace {

constexpr auto RouteInterval = 1s;

/// Ends with the application at the latest, since it has a thread.
Connections::Manager makeManager() {
    static QPointer<QNetworkCookieJar> cookies;
    if (!cookies)
        cookies = new QNetworkCookieJar(QCoreApplication::instance());
    const QPointer manager = new QNetworkAccessManager(QCoreApplication::instance());
    manager->setCookieJar(cookies);
    cookies->setParent(QCoreApplication::instance());
    return {manager.data(), [manager](QNetworkAccessManager*) {
                if (manager)
                    manager->deleteLater();
            }};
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
