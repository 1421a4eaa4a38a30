#pragma once

#include "peers/room/Feed.h"
#include "peers/room/MemberLink.h"
#include "rtc/src/client/base/VyxTypes.h"
#include "rtc/src/client/signalling/Records.h"
#include "rtc/src/toolbox/ByteReader.h"

#include <utility>

namespace peers {

/// One who has joined a room.
struct Member {
    /// A camera or the screen, as the member sends it.
    struct Source {
        rtc::qod::LayerLevels requested{};
        rtc::Stopwatch sinceKeyFrameRequest = rtc::Stopwatch::due();
        /// While a key frame is wanted that hasn't come yet.
        std::optional<rtc::Stopwatch> sinceKeyFrameWanted;
    };

    Member(const std::string& actorId, MemberLink::Send send) : id(actorId), link(actorId, std::move(send)) {}

    bool isSender() const { return info.roles & VyxRoleSender; }
    bool sendsAudio() const {
        return isSender() && (info.states & (VyxStateAudioOn | VyxStateMuted)) == VyxStateAudioOn;
    }
    bool sendsCamera() const {
        return isSender() && (info.states & (VyxStateCameraOn | VyxStateCameraPaused)) == VyxStateCameraOn;
    }
    /// False for the second copy of a packet. Members send sound twice over a link that loses much.
    bool isNewSound(rtc::ByteSpan rtpPacket) {
        rtc::ByteReader reader(rtpPacket);
        reader.skip(2);
        const uint16_t number = reader.u16();
        return std::exchange(lastSound[number % lastSound.size()], number) != number;
    }
    Source& source(vyx::VideoKind kind) { return kind == vyx::VideoKind::Camera ? camera : screen; }

    const std::string id;
    vyx::ActorInfo info;
    /// The keys of its join request. Each of a client's rooms draws its own, so they tell a repeated join from a new
    /// one.
    std::string offeredKeys;
    rtc::Stopwatch sinceHeard;

    MemberLink link;
    /// By the source's id, which for the screen is the room's.
    std::map<std::string, Feed> feeds;
    /// The RTP numbers of the last sound packets, by their low bits.
    std::array<std::optional<uint16_t>, 64> lastSound;
    Source camera;
    Source screen;
};

/// A room's state, which signalling changes and forwarding reads.
struct RoomRecord {
    Member* find(const std::string& actorId) {
        const auto member = members.find(actorId);
        return member == members.end() ? nullptr : &member->second;
    }

    std::string id;
    vyx::RoomInfo info{};
    vyx::MediaProfile profile{};
    std::map<std::string, Member> members{};
};

} // namespace peers
