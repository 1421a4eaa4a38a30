#pragma once

#include "peers/room/MissingPackets.h"
#include "peers/room/RateLimit.h"
#include "rtc/src/client/qod/KeyFrameRequestFilter.h"
#include "rtc/src/client/qod/OutageFilter.h"
#include "rtc/src/client/qod/QodQodcImpl.h"
#include "rtc/src/client/qod/SoundCopies.h"
#include "rtc/src/toolbox/RateWindow.h"

#include <functional>

namespace peers {

/// The server's end of one member's media session, with a limit for each direction. While the way down loses packets
/// and has room to spare, it sends twice what can't wait for a repair: pictures of the lowest level and repeats at
/// once, and sound a little later.
class MemberLink final : rtc::qod::QodTransport {
public:
    using Send = std::function<void(rtc::ByteSpan datagram)>;

    MemberLink(const std::string& name, Send send);

    /// It numbers, repeats and reports; the limits in its reports are set here.
    rtc::qod::QodQodcImpl& session() { return _session; }
    const RateLimit& up() const { return _up; }
    const RateLimit& down() const { return _down; }
    /// What may be sent to the member now, in bit/s.
    uint32_t downRate() const;

    void sendMedia(const rtc::qod::QodHeader& header, rtc::ByteSpan payload);
    /// True when the packet is new media.
    bool receiveMedia(const rtc::qod::QodHeaderInfo& header);
    /// Gives the key frame that the member asks for, if any.
    std::optional<rtc::qod::KeyFrameRequest> receiveControl(rtc::ByteSpan datagram);
    /// True when the link has just jammed: what it still carries is to be granted at once.
    bool process();

private:
    struct Sent {
        uint16_t size = 0;
        /// The member has asked for it again.
        bool isMissed = false;
    };

    struct SoundCopy {
        rtc::qod::QodHeader header;
        rtc::Bytes payload;
    };

    int SendPacket(rtc::ByteSpan datagram) override;
    bool deservesCopy(const rtc::qod::QodHeader& header, bool isRepeat) const;
    bool isLossyWithRoom() const;
    void sendDueCopies();
    void askForMissing();
    void noticeJam();
    /// Both ways. A way up that somebody else fills is no reason to send less down, nor to ask for less.
    bool isJammed() const { return _jam == rtc::qod::Jam::Certain; }
    void readReport(const rtc::qod::SenderReport& report, const std::optional<rtc::qod::ReportBlock>& block);
    void countArrivals(const rtc::qod::ReportBlock& block, int32_t reportedMs);
    void noteMissed(const std::vector<uint16_t>& numbers);
    void applyLimits();

    const Send _send;
    RateLimit _up;
    RateLimit _down;
    /// What comes up, over less time than a jam takes to be noticed.
    rtc::RateWindow _arriving{std::chrono::milliseconds(200)};
    rtc::qod::Jam _jam = rtc::qod::Jam::None;
    MissingPackets _missing;
    rtc::Stopwatch _sinceMediaUp;
    rtc::qod::OutageFilter _outagesDown;
    uint16_t _newestSent = 0;
    rtc::qod::SoundCopies _soundCopies;
    rtc::qod::ReportBlock _lastBlock;
    uint32_t _lastBlockTime = 0;
    /// By the low bits of their numbers.
    std::array<Sent, 4096> _sent{};
    /// Of the last thousand packets or so, before any repair.
    double _missedShare = 0;
    std::optional<uint32_t> _membersEstimate;
    rtc::qod::KeyFrameRequestFilter _keyFrameRequests;
    /// By the time at which they are due.
    std::multimap<int64_t, SoundCopy> _waitingCopies;
    rtc::qod::QodQodcImpl _session;
};

} // namespace peers
