#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <functional>
#include <optional>
#include <string>

/// The member "VyxEvent" of an event's text. A request has the type of the event that answers it.
enum class VyxEvent {
    None = 0,         ///< a request without a reply; in an error event, a failure that belongs to no request
    Error = 1,        ///< "VyxError", "VyxErrorEvt" (the event that failed), "VyxReason"
    Join = 2,         ///< "VyxRoom", "VyxActor"
    Leave = 3,        ///< the room is gone
    ActorsJoined = 4, ///< "VyxActor": id -> attributes
    ActorsLeft = 5,   ///< "VyxActor": id -> a VyxError; also the reply to a kick
    Actors = 6,       ///< "VyxActor": id -> attributes; also the reply to Vyx_SetActors
    Chat = 7,         ///< "VyxChat": id -> text
    Room = 8,         ///< "VyxRoom"; also the reply to Vyx_SetRoom
    AudioLevels = 9,  ///< "VyxActor": id -> 0 to 100
    VideoState = 10,  ///< "VyxActor": id -> 1 rendering, 2 stalled, 3 none expected
    RenderTags = 11,  ///< "VyxRenderTag": id -> tag
    OwnNetwork = 12,  ///< "VyxActor": our own id -> 1 (poor) to 5
    ActorNetwork = 13 ///< "VyxActor": id -> 1 (poor) to 5
};

/// The results of operations, and the member "VyxError" of an error event.
enum VyxError : int {
    VyxOk = 0, ///< also what a reason of the server gives that has no code
    VyxFailed = -1,
    VyxOffline = -2,
    VyxNoRoom = -3,
    VyxTimeout = -5,
    VyxWrongPassword = -6,
    VyxKicked = -7,
    VyxNotPermitted = -8,
    VyxMediaFailed = -9,
    VyxWrongVersion = -10,
    VyxWrongProtocol = -11,
    VyxFull = -13,
    VyxOver = -14,
    VyxHidden = -15,
};

/// The bits of "VyxActorRoles" that the room client reads.
enum VyxActorRole : uint32_t {
    VyxRoleSender = 2, ///< its sound is received
    VyxRolePlayer = 4, ///< it is listed to the others
};

/// The bits of "VyxActorStates".
enum VyxActorState : uint32_t {
    VyxStateCameraPaused = 1,
    VyxStateMuted = 2,
    VyxStateCameraOn = 4,
    VyxStateAudioOn = 8,
};

/// `isReply` is set when the event ends a request of the caller. It runs on any thread, also inside the call that it
/// answers. It may call the API again, except Vyx_Initialize, Vyx_Config and Vyx_Terminate.
using VyxEventCb = std::function<void(bool isReply, VyxEvent type, std::string_view json)>;

/// `to` is the room id, empty while the room is being created; for the media of a room in per-actor mode it is an actor
/// id. A negative result is a failure. It runs on any thread, the media engine's too, and must not call the API.
using VyxSendCb = std::function<int(std::string_view to, rtc::ByteSpan data)>;

using VyxActorIds = std::vector<std::string>;

struct VyxSubscription {
    /// An actor's id for its camera, or the room's id for the shared screen.
    std::string id;
    int spatialLevel = 0;
    /// One step is two frames a second, and 0 is the first.
    int temporalLevel = 0;
    std::optional<std::string> renderTag{};
};

/// How a bad network is imitated. A negative value leaves a limit as it is.
struct VyxNetworkLimits {
    int delayMs = 0;
    /// At most the delay.
    int jitterMs = 0;
    int lossPercent = 0;
    int reorderPercent = 0;
    /// In bit/s; 0 means none.
    int rate = 0;
    /// In datagrams; it is always set, to at least 10.
    int queueLimit = 1000;
};
