#pragma once

#include "rtc/src/client/qod/QodQodcImpl.h"
#include "rtc/src/clock/Clock.h"
#include "rtc/src/toolbox/BadLink.h"

#include <deque>
#include <functional>
#include <random>

namespace support {

/// Two sessions, set up as a room sets them up, on a simulated link and a frozen clock.
class QodPair {
public:
    using Ms = rtc::qod::Ms;

    /// A session, what it has been told, and the link that leads away from it.
    struct End final : rtc::qod::QodTransport, rtc::qod::QodcFeedbackObserver, rtc::qod::QodcNetworkObserver {
        explicit End(uint16_t index);

        int SendPacket(rtc::ByteSpan datagram) override;
        void OnKeyFrameRequest(uint16_t targetIndex, rtc::qod::PacketType streamType) override;
        void OnReceivedSvcLevelRequset(uint16_t toIndex, uint16_t appType, const rtc::qod::LayerLevels& levels,
                                       bool needFIR) override;
        void OnLossRate(uint8_t percent) override { lossPercent = percent; }
        void OnBitrate(rtc::qod::BitrateKind, uint32_t) override {}

        void sendMedia(size_t payloadLength);

        rtc::qod::QodQodcImpl session;
        std::vector<std::string> requests;
        std::optional<int> lossPercent;
        size_t mediaSent = 0;
        size_t mediaDelivered = 0;

        int delay = 25;
        double loss = 0;
        /// What would wait for longer than 2.5 s at this rate is dropped.
        uint32_t kbps = 100'000;
        /// Sees every datagram first, and gives false to drop it.
        std::function<bool(rtc::ByteSpan)> filter;

    private:
        friend QodPair;

        std::minstd_rand _random;
        rtc::BadLink _link;
        std::deque<std::pair<double, rtc::Bytes>> _underWay;
    };

    /// Runs `eachMs` every millisecond, and both sessions' periodic steps every 30 ms.
    void run(Ms span, const std::function<void()>& eachMs = {});
    /// Lets `client` send as a paced encoder would: its upload target, but at most `wantedKbps`.
    void stream(Ms span, uint32_t wantedKbps);

    rtc::DrivenClock clock;
    End client{1};
    End server{2};

private:
    static void carry(End& from, End& to);

    Ms _elapsed = 0;
    size_t _owedBits = 0;
};

} // namespace support
