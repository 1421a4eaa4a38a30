#pragma once

#include "rtc/media/rate/LostRecorder.h"
#include "rtc/media/rtp/Receiver.h"
#include "rtc/media/rtp/Sender.h"

namespace qivmme::rtp {

/// What a received RTCP datagram asks of the channel.
struct Feedback {
    /// The answers to its NACKs, to be sent.
    std::vector<OutgoingPacket> repetitions;
    /// The peer's report about our packets, if it held one.
    std::optional<Statistics> report;
    /// From a TMMBR, or from the peer's estimated maximum.
    std::optional<uint32_t> maxBitrateBps;
    bool pictureLoss = false;
    bool fullIntraRequest = false;
    /// The peer has lost something for good, as far as one can tell: repeating it has failed, or NACK is off.
    bool lossStays = false;
    std::vector<RtcpApp> apps;
};

/// Ties the peer's RTP time stamps to its wall clock, for lip sync.
struct SenderClock {
    int64_t ntpMs = 0;
    uint32_t rtpTime = 0;
};

/// The RTP and RTCP of one voice or video channel. It is fed with packets and the monotonic time, and gives back the
/// packets to be sent; it has no thread and no lock, and calls nobody.
///
///     port.sendRtp(session.sender().send(payload, now));        // for each payload
///     auto incoming = session.receiver().receive(bytes, now);   // for each packet from port.admit: this,
///     auto feedback = session.receiveRtcp(bytes, now);          // or this
///     if (auto rtcp = session.pollRtcp(now))                    // every 10 to 20 ms
///         port.sendRtcp(*rtcp);
class Session {
public:
    /// Reports go out at random intervals around `reportIntervalMs`.
    explicit Session(int clockRate, int64_t reportIntervalMs = 1000);

    Sender& sender() { return _sender; }
    const Sender& sender() const { return _sender; }
    Receiver& receiver() { return _receiver; }
    const Receiver& receiver() const { return _receiver; }

    /// These set both halves.
    bool addExtension(ExtensionType type, int id);
    void removeExtension(ExtensionType type);
    void setNack(bool on);
    void setRtx(std::optional<uint8_t> payloadType);

    /// On from the start. While it is off nothing is sent, and what is received is ignored.
    void setRtcp(bool on) { _rtcpOn = on; }
    bool rtcpOn() const { return _rtcpOn; }

    /// These go out with the next poll. False while RTCP is off, or without a source to ask.
    bool sendPictureLoss();
    bool sendFullIntraRequest();
    bool sendTmmbr(uint32_t bps);
    bool sendReferenceSelection(uint8_t payloadType, rtc::Bytes picture);
    /// False too for a subtype above 31, and for data that is not whole words or is longer than 1000 bytes.
    bool sendApp(RtcpApp app);

    /// The datagram that is due: a regular report, or one that carries feedback.
    std::optional<rtc::Bytes> pollRtcp(int64_t nowMs);
    /// None for a malformed datagram.
    std::optional<Feedback> receiveRtcp(rtc::ByteSpan datagram, int64_t nowMs);

    /// Takes the place of the measured round trip.
    void setExternalRtt(int rttMs) { _externalRttMs = rttMs; }
    std::optional<int> rttMs() const { return _externalRttMs ? _externalRttMs : _measuredRttMs; }
    /// The peer's last report about our packets; its percentage is that of the last ten seconds.
    std::optional<Statistics> remoteReport() const { return _remoteReport; }
    std::optional<SenderClock> senderClock() const { return _senderClock; }
    Counters rtcpSent() const { return _rtcpSent; }
    Counters rtcpReceived() const { return _rtcpReceived; }

private:
    struct HeardReport {
        uint32_t ntpMiddle = 0;
        int64_t arrivalMs = 0;
    };

    uint64_t ntpTime(int64_t nowMs) const;
    int assumedRttMs() const;
    bool mayAsk() const { return _rtcpOn && _receiver.ssrc(); }
    void addReportBlocks(RtcpCompound& compound, int64_t nowMs);
    void takeSenderReports(const std::vector<SenderReport>& reports, int64_t nowMs);
    std::optional<Statistics> takeReportBlocks(const std::vector<ReportBlock>& blocks, int64_t nowMs);

    const int64_t _reportIntervalMs;
    /// From the monotonic time to milliseconds since 1900.
    const int64_t _ntpOffsetMs;
    Sender _sender;
    Receiver _receiver;
    bool _rtcpOn = true;
    bool _nackOn = false;

    /// The feedback that waits for the next poll.
    RtcpCompound _pending;
    std::optional<int64_t> _nextReportMs;
    uint8_t _sentFirNumber = 0;
    std::optional<uint8_t> _receivedFirNumber;

    std::map<uint32_t, HeardReport> _heardReports;
    std::optional<SenderClock> _senderClock;
    /// The newest block about each of our streams.
    std::map<uint32_t, ReportBlock> _remoteBlocks;
    std::optional<Statistics> _remoteReport;
    /// What the peer has reported since the first block, and the loss of the last ten seconds from it.
    uint32_t _reportedPackets = 0;
    uint32_t _reportedLost = 0;
    LostRecorder _reportedLosses;
    std::optional<int> _measuredRttMs;
    std::optional<int> _externalRttMs;
    Counters _rtcpSent;
    Counters _rtcpReceived;
};

} // namespace qivmme::rtp
