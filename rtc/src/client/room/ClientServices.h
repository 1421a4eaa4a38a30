#pragma once

#include "rtc/src/client/room/MediaStreams.h"
#include "rtc/src/client/transport/Callbacks.h"
#include "rtc/src/client/transport/DatagramPath.h"
#include "rtc/src/zos/Task.h"

#include <atomic>

namespace vyx {

/// What all rooms of a client share. It outlives them.
struct ClientServices {
    MediaStreams& streams;
    /// When set, the sound and the cameras of the others are counted but not played.
    const bool decoderRenderDisabled;
    /// Runs the rooms' periodic work.
    std::atomic<ZOS_TASK_ID> task = ZOS_TASK_NONE;
    Callbacks callbacks{};
    /// From the rooms to the caller's media callback, and from Vyx_RecvData to the rooms.
    DatagramPath sender{
        [this](std::string_view to, rtc::ByteSpan datagram) { return callbacks.sendMedia(to, datagram); }};
    DatagramPath receiver;
};

/// The path of a file in the runtime's log folder, where all files of the room client lie.
std::string inLogFolder(const std::string& name);

} // namespace vyx
