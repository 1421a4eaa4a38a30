// The input is one signalling text. What is read of it must come out as a readable event, with layers that fit.
#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/signalling/Events.h"
#include "rtc/src/client/signalling/Replies.h"
#include "rtc/src/client/signalling/Requests.h"

#include <cstdlib>

using namespace vyx;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string text(rtc::asText({data, size}));
    withoutSecrets(text);
    isUtf8(text);
    JsonValue::parsed(text).write();

    for (const std::string& reply : {text, "room:{title:" + text, "room:{},srtp:{},actor:{" + text + "}",
                                     "room:{},srtp:{},actor:{},media:{vid:{lprof:[" + text + "}}"}) {
        RoomInfo room;
        ActorInfos actors;
        MediaProfile profile;
        readJoinReply(JsonValue::parsed(reply), room, actors, profile);
        const int layers = profile.getVideoLayersProfile().spatialLayers;
        const JsonValue event = JsonValue::parsed(writeEvent(VyxEvent::Join, "r", writeJoinEvent(room, actors)));
        if (!event["VyxActor"].isObject() || layers < 1 || layers > MaxSpatialLayers)
            std::abort();
    }
    return 0;
}
