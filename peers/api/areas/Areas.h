#pragma once

#include "peers/api/areas/Call.h"

#include <functional>

namespace peers {

enum class Method { Get, Post };

enum class Access {
    Open,    ///< Credentials are not looked at.
    Visitor, ///< They may be missing, but not wrong.
    Member,  ///< They must be right.
};

/// A handler returns the payload or throws a `Refusal`; it checks everything before it changes anything.
struct Endpoint {
    Method method;
    QString path;
    Access access;
    std::function<QJsonObject(Call&)> handler;
};

using Endpoints = std::vector<Endpoint>;

Endpoints accountEndpoints();
Endpoints activityEndpoints();
Endpoints attachmentEndpoints();
Endpoints bookingEndpoints();
Endpoints careerEndpoints();
Endpoints commentEndpoints();
Endpoints fansEndpoints();
Endpoints feedbackEndpoints();
Endpoints moneyEndpoints();
Endpoints noticeEndpoints();
Endpoints orderEndpoints();
Endpoints paymentEndpoints();
Endpoints profileEndpoints();
Endpoints siteEndpoints();
Endpoints tagEndpoints();
Endpoints timesEndpoints();
Endpoints topicEndpoints();
Endpoints videoEndpoints();

Endpoints allEndpoints();

} // namespace peers
