#include "app/base/RouteWatch.h"

#include "rtc/src/toolbox/SourceAddress.h"

#include <QCoreApplication>
#include <QHostInfo>

#include <algorithm>
#include <utility>

namespace mirovo {

Signal<QList<QHostAddress>> addressesOf(const QString& host) {
    return Signal<QList<QHostAddress>>([host](const Sink<QList<QHostAddress>>& sink) {
        // Qt would look up the name of an address.
        if (const QHostAddress address(host); !address.isNull())
            return sink.succeed({address});
        // Qt never frees the function of a lookup that is aborted, so one that is given up runs on without an effect.
        QHostInfo::lookupHost(host, QCoreApplication::instance(),
                              [sink](const QHostInfo& server) { sink.succeed(server.addresses()); });
    });
}

RouteWatch::RouteWatch(const QList<QHostAddress>& server) {
    for (const QHostAddress& address : server)
        _sources[address.toString().toStdString()];
    look();
}

RouteWatch::Change RouteWatch::look() {
    auto now = _sources;
    for (auto& [server, source] : now)
        source = rtc::sourceAddressFor(server);
    const auto hasRoute = [](const auto& entry) { return !entry.second.empty(); };
    if (std::ranges::none_of(now, hasRoute)) {
        _isCutOff = true;
        return Change::None;
    }

    const bool wasCutOff = std::exchange(_isCutOff, false);
    const auto isKept = [](const auto& entry) {
        return entry.second.empty() || rtc::isStillSource(entry.second, entry.first);
    };
    if (!std::ranges::all_of(_sources, isKept)) {
        _sources = std::move(now);
        return Change::Moved;
    }
    // A further way is no change.
    for (auto& [server, source] : _sources)
        if (source.empty())
            source = now[server];
    return wasCutOff ? Change::Restored : Change::None;
}

void RouteWatch::narrowTo(const QHostAddress& address) {
    std::erase_if(_sources,
                  [kept = address.toString().toStdString()](const auto& entry) { return entry.first != kept; });
}

} // namespace mirovo
