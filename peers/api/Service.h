#pragma once

#include "peers/api/Manner.h"
#include "peers/api/Reply.h"
#include "peers/api/Request.h"
#include "peers/api/areas/Areas.h"
#include "peers/api/social/SocialStandIn.h"
#include "peers/api/store/Store.h"

#include <chrono>

namespace peers {

/// The service without its network: a request in, a reply out. For one thread at a time.
class Service {
public:
    /// The addresses in answers begin with `baseUrl`.
    Service(QString baseUrl, Manner manner);

    Reply answer(const Request& request);
    void advance(std::chrono::seconds time) { _ahead += time.count(); }
    Time now() const;
    Store& store() { return _store; }

private:
    Reply call(const Endpoint& endpoint, const Request& request);
    Reply fetch(const Request& request);

    const QString _baseUrl;
    const Manner _manner;
    Endpoints _endpoints = allEndpoints();
    Store _store;
    SocialStandIn _social{_store, _baseUrl};
    Seconds _ahead = 0;
};

} // namespace peers
