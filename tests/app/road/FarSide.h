#pragma once

#include "peers/api/ApiServer.h"
#include "peers/cloud/Cloud.h"
#include "peers/main/KnownUsers.h"
#include "peers/roomsocket/RoomSocketServer.h"

namespace road {

/// All that a phone talks to.
struct FarSide {
    peers::ApiServer service;
    peers::Cloud cloud{{.knownUsers = peers::usersOf(service)}};
    peers::RoomSocketServer roomSocket;
};

} // namespace road
