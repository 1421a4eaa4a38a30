#pragma once

#include "app/base/Settings.h"
#include "peers/roomsocket/RoomSocketServer.h"
#include "rtc/src/toolbox/Setting.h"

namespace mirovo {

/// A room socket's server that the app talks to, a test camera, and neither microphone nor speaker.
class RoomSurroundings : public peers::RoomSocketServer {
public:
    RoomSurroundings() {
        qputenv(Settings::environmentName(Settings::RoomHost), "127.0.0.1");
        qputenv(Settings::environmentName(Settings::RoomPort), QByteArray::number(port()));
        rtc::setSetting("media.microphone", "none");
        rtc::setSetting("media.speaker", "none");
        film("me");
    }

    /// Whom the camera shows from its next start.
    static void film(const std::string& name) { rtc::setSetting("media.camera", "test:" + name); }
};

} // namespace mirovo
