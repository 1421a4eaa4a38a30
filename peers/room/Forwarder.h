#pragma once

#include "peers/room/Member.h"

namespace peers {

/// The media half of a room: sound goes to everybody, a picture to its subscribers, each at the layer that its link can
/// carry; and every sender is asked for just those layers.
class Forwarder {
public:
    explicit Forwarder(RoomRecord& room) : _room(room) {}

    void receive(Member& from, rtc::ByteSpan datagram);
    void process();
    /// Grants the layers anew, and tells the senders what has changed. Signalling calls it after every request.
    void rearrange();

private:
    void forward(Member& from, const rtc::qod::QodHeaderInfo& header, rtc::ByteSpan payload);
    void passOn(const rtc::qod::KeyFrameRequest& request);
    void wantKeyFrame(Member& sender, vyx::VideoKind kind);
    /// Until it comes.
    void askForKeyFrame(Member& sender, vyx::VideoKind kind);
    /// Who sends the picture of that id just now.
    Member* senderOf(const std::string& pictureId);
    /// Without copies. They are small beside a large picture, and would take most of a small one's share.
    int64_t soundRateOf(const Member& member) const;
    /// Adds the ids of the pictures that need a key frame.
    void grantLayers(Member& receiver, std::vector<std::string>& keyFrames);
    void requestLayers(Member& sender, vyx::VideoKind kind, const std::vector<std::string>& keyFrames);
    void sendQualities();

    RoomRecord& _room;
    rtc::Stopwatch _sinceRearranged;
    rtc::Stopwatch _sinceQualities;
};

} // namespace peers
