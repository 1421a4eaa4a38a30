#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <string>

namespace peers {

/// The texts are plain ones; the server escapes them.
struct RoomSettings {
    std::string title{};
    std::string password{};
    std::string data{};
    /// With the bit of value 4 the members talk to each other, and the server only passes their datagrams on.
    uint32_t mode = 0;
    size_t capacity = 8;
    /// Which of the clients' three sets of camera layers is used: 0 goes up to 640x360, 1 and 2 up to 1280x720.
    int qualityGrade = 0;
};

/// Something that a member's Vyx_RecvData is to be given.
struct RoomDelivery {
    std::string member;
    std::string roomId;
    bool isSignal = false;
    rtc::Bytes data;
};

/// One direction of a member's datagrams.
struct RoomLinkFaults {
    /// The share that is lost, from 0 to 1.
    double loss = 0;
    int delayMs = 0;
    /// In bit/s with all headers; 0 means no limit. What would have to queue for more than 300 ms is dropped.
    uint32_t rate = 0;
    /// The link stands still for so long every so often, as Wi-Fi does while it looks for other networks. What has
    /// waited then comes all at once.
    int stallMs = 0;
    int stallIntervalMs = 0;
    /// Somebody else's TCP transfer shares the link and keeps its queue filled, if it has a rate.
    bool isShared = false;
};

/// How the server misbehaves towards a member.
struct RoomFaults {
    /// When not empty, every request that expects a reply is refused with this reason.
    std::string refusal{};
    /// Nothing is taken from the member, and nothing sent to it.
    bool silent = false;
    RoomLinkFaults up{};
    RoomLinkFaults down{};
};

} // namespace peers
