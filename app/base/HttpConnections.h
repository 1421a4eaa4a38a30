#pragma once

#include "app/base/MainQueue.h"
#include "app/base/RouteWatch.h"
#include "app/base/Subject.h"

#include <memory>
#include <optional>

class QNetworkAccessManager;

namespace mirovo::http {

/// The connections to one server. When the way there changes, new ones take their place, and the old ones go with the
/// last request that is under way over them.
class Connections {
public:
    using Manager = std::shared_ptr<QNetworkAccessManager>;

    /// How long one is kept for the next request. It can also die without any change that the phone could see.
    static constexpr auto IdleTime = 3s;

    /// The same for all who hold them at one time.
    static std::shared_ptr<Connections> to(const QString& host);

    explicit Connections(const QString& host);

    /// For a request that begins now, which holds it to its end. A manager opens six connections at most, and what
    /// comes later waits. So pictures have one of their own, or the calls of the service would wait for all of them.
    Manager manager(bool forPictures);
    /// Never `None`. What was under way before gets no answer any more, or a late one.
    Signal<RouteWatch::Change> changes() const { return _changes; }

private:
    void followRoute();

    const QString _host;
    std::array<Manager, 2> _managers;
    std::optional<RouteWatch> _route;
    Subject<RouteWatch::Change> _changes;
    Disposable _lookup;
    Disposable _timer;
};

} // namespace mirovo::http
