#pragma once

#include "rtc/src/client/qod/QodTypes.h"
#include "rtc/src/client/room/Actor.h"

namespace rtc::qod {
class QodQodcImpl;
}

namespace vyx {

using rtc::qod::LayerFlags;

/// The figures of one media session. Rates are in bit/s.
struct LinkStatistics {
    /// With the two rates of which the session has told its owner.
    static LinkStatistics of(const rtc::qod::QodQodcImpl& session, uint32_t upEstimate, uint32_t downEstimate);

    /// How well we receive, from 1 to 5; nothing until something has arrived.
    std::optional<int> grade() const;

    uint32_t packetsSent = 0;
    uint32_t packetsReceived = 0;
    uint32_t sendRate = 0;
    uint32_t receiveRate = 0;
    uint32_t upEstimate = 0;
    uint32_t downEstimate = 0;
    uint32_t downloadLevel = 0;
    rtc::qod::RemoteReport sent{};
    std::optional<rtc::qod::ReceiveReport> received{};
};

/// How a room's media travels: through the server, or to each actor on its own.
class MediaRoute {
public:
    /// Of the header the sender index, layer id, type and flag byte count. A negative result is a failure.
    virtual int send(const rtc::qod::QodHeader& header, rtc::ByteSpan payload) = 0;
    virtual void receiveControl(uint16_t senderIndex, rtc::ByteSpan datagram) = 0;
    /// True when the packet is new, and is to be played.
    virtual bool acceptMedia(const rtc::qod::QodHeaderInfo& header) = 0;
    /// Every 30 ms.
    virtual void process() = 0;

    /// `id` names the actor who is asked. With the room's id everybody is, since the screen's sharer may change.
    virtual void requestLayers(VideoKind kind, const std::string& id, Subscription levels) = 0;
    virtual void requestKeyFrame(VideoKind kind, const std::string& id) = 0;

    /// Of our camera.
    virtual uint32_t captureFrameRate() const = 0;
    virtual void setCaptureFrameRate(uint32_t rate) = 0;

    /// Of the session with that actor or, without one, with the server. Nothing when there is no such session.
    virtual std::optional<LinkStatistics> statistics(const std::optional<std::string>& actorId) const = 0;

protected:
    ~MediaRoute() = default;
};

} // namespace vyx
