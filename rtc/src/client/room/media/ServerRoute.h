#pragma once

#include "rtc/src/client/qod/SoundCopies.h"
#include "rtc/src/client/room/media/MediaRoute.h"
#include "rtc/src/client/room/media/RoomAdaptation.h"
#include "rtc/src/zos/OwnedTimer.h"

namespace vyx {

/// All media goes through one session with the room server, which forwards it. While packets are lost, those of sound
/// are sent again a little later.
class ServerRoute final : public MediaRoute, rtc::qod::QodTransport {
public:
    /// The session is set up as the room's configuration says.
    ServerRoute(RoomState& state, RoomChannels& channels);
    ~ServerRoute();

    /// Takes the room's name and our index from the state, each time that the server has given them.
    void updateIdentity();
    uint32_t roundTripMs() const { return _session->GetRtt().last; }

    int send(const rtc::qod::QodHeader& header, rtc::ByteSpan payload) override;
    void receiveControl(uint16_t, rtc::ByteSpan datagram) override { _session->ReceiveQodc(datagram); }
    bool acceptMedia(const rtc::qod::QodHeaderInfo& header) override { return _session->ReceiveMedia(header); }
    void process() override { _session->Process(); }
    /// The server learns of a subscription by signalling.
    void requestLayers(VideoKind, const std::string&, Subscription) override {}
    void requestKeyFrame(VideoKind kind, const std::string& id) override;
    uint32_t captureFrameRate() const override { return _adaptation.captureFrameRate; }
    void setCaptureFrameRate(uint32_t rate) override;
    std::optional<LinkStatistics> statistics(const std::optional<std::string>& actorId) const override;

private:
    void protectSound(const rtc::qod::QodHeader& header, rtc::ByteSpan payload);
    int SendPacket(rtc::ByteSpan datagram) override;

    RoomState& _state;
    /// Shared with a copy that waits for its time.
    const std::shared_ptr<rtc::qod::QodQodcImpl> _session;
    RoomAdaptation _adaptation;
    rtc::qod::SoundCopies _soundCopies;
    /// They take turns. Of short packets the copies of several wait at the same time.
    std::array<rtc::OwnedTimer, 4 * rtc::qod::SoundCopiesAfterMs.size()> _copyTimers;
    size_t _nextCopyTimer = 0;
};

} // namespace vyx
