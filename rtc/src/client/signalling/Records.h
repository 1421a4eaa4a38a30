#pragma once

#include "rtc/src/utils/SrtpKeys.h"

// What signalling says of a room and its actors. Texts are kept as they stand in the JSON, with their escape sequences.
namespace vyx {

struct RoomInfo {
    /// The bit of `mode` with which every pair of actors has a media session of its own.
    static constexpr uint32_t PerActorMode = 4;

    std::string title{};
    std::string password{};
    /// The id of the actor that shares its screen.
    std::string screen{};
    std::string data{};
    SrtpKeys keys{};
    int mode = 0;
};

struct ActorInfo {
    std::string nick{};
    /// Bits of VyxActorRole and of VyxActorState.
    uint32_t roles = 0;
    uint32_t states = 0;
    /// The sender index in its media packets.
    int idx = 0;
};

using ActorInfos = std::map<std::string, ActorInfo>;

struct JoinMedia {
    std::string version{};
    int qualityGrade = 0;
    float videoAspect = 16.0F / 9;
};

} // namespace vyx
