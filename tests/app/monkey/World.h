#pragma once

#include "app/base/HttpClient.h"
#include "peers/api/ApiServer.h"
#include "peers/cloud/Cloud.h"
#include "tests/app/rooms/support/RoomSurroundings.h"

#include <QJsonObject>

namespace mirovo::monkey {

/// The far side on loopback. The app's settings name it, and nothing else, from its construction.
class World {
public:
    explicit World(peers::Manner manner);

    /// Asks the service as that user's other phone would. It first ends the service's faults. Empty when refused.
    QJsonObject get(const QString& userId, const QString& path, HttpClient::Parameters query = {});
    QJsonObject post(const QString& userId, const QString& path, const HttpClient::Parameters& form);

    // Random taps can change both.
    QString telephoneOf(const QString& userId);
    QString passwordOf(const QString& userId) const { return service.realTimePasswords(userId).last(); }
    /// The code of the last SMS to anybody.
    QString lastSmsCode() const;

    peers::ApiServer service;
    peers::Cloud cloud;
    RoomSurroundings roomSocket;

private:
    QString tokenOf(const QString& userId);
};

} // namespace mirovo::monkey
