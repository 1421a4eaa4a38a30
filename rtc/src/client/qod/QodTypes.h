#pragma once

#include "rtc/src/client/qod/QodcPacket.h"

// What a QOD session is given and what it tells.
namespace rtc::qod {

/// Milliseconds of the stack's monotonic clock.
using Ms = int64_t;

/// One moment on both clocks. All intervals are measured on the monotonic one; the wall clock only stamps datagrams.
struct Now {
    Ms ms = 0;
    uint32_t wall = 0;
};

class QodTransport {
public:
    /// A negative result is a failure. It must not call the session back.
    virtual int SendPacket(ByteSpan datagram) = 0;

protected:
    ~QodTransport() = default;
};

/// The peer's wishes about the video that we send.
class QodcFeedbackObserver {
public:
    virtual void OnKeyFrameRequest(uint16_t targetIndex, PacketType streamType) = 0;
    /// `appType` is kWADVideo or kWADSCREEN.
    virtual void OnReceivedSvcLevelRequset(uint16_t toIndex, uint16_t appType, const LayerLevels& levels,
                                           bool needFIR) = 0;
    virtual void OnPeerFrameRate(uint8_t /*frameRate*/) {}

protected:
    ~QodcFeedbackObserver() = default;
};

enum class BitrateKind { DownloadEstimate = 0, UploadTarget = 1 };

class QodcNetworkObserver {
public:
    /// What the peer reports to have missed of our packets; about every three seconds.
    virtual void OnLossRate(uint8_t /*percent*/) {}
    virtual void OnBitrate(BitrateKind kind, uint32_t bps) = 0;
    virtual void OnAppData(ByteSpan /*data*/) {}

protected:
    ~QodcNetworkObserver() = default;
};

/// When and for how long the upload is probed. Times are in milliseconds.
struct DetectParams {
    /// The pause after a phase in which the target fell, and after any other.
    uint32_t smallInterval = 30'000;
    uint32_t largeInterval = 90'000;
    /// Only logged.
    uint32_t closeThresholdPercent = 90;
    uint32_t maxTime = 30'000;
    uint32_t firstTime = 30'000;
    /// The first phase goes on up to this target, whatever the encoder needs.
    uint32_t firstMaxBitrate = 1'200'000;
};

/// In kbit/s. The fixed rates take the place of the peer's request and of our own estimate.
struct RateSettings {
    std::optional<uint32_t> fixedUpload{};
    std::optional<uint32_t> fixedDownload{};
    /// What the peer is asked to send until there is an estimate.
    uint32_t startDownload = 150;
};

/// How a session repairs loss and probes its link. Times are in milliseconds.
struct SessionSettings {
    /// Keeps what is sent, for repeats, and drops the copies of what arrives.
    bool nackHistory = true;
    bool nackRequests = true;
    /// For how long a missing packet is asked for, and from which round trip on none is.
    uint32_t nackHistoryTime = 400;
    uint32_t nackHighRttThreshold = 800;
    /// Whether our reports count what was repeated as lost.
    bool reportsLossBeforeRepair = false;
    RateSettings rates{};
    bool detectsUpload = true;
    /// For a session between a client and the room server, at either end. The peer's bitrate requests are limits then,
    /// so pictures are spread over time while the link is narrow, and little is sent in a jam. Whoever is asked for a
    /// key frame makes one a second at most, so copies of the request cost nothing.
    bool isWithServer = false;
    DetectParams detection{};
};

/// Whether the link has suddenly become much narrower both ways.
enum class Jam : uint8_t {
    None,
    /// The way in has; nothing has told of the way out since. Pictures wait until that is known.
    Possible,
    /// Only the sound and a small picture are sent.
    Certain,
};

/// Bytes are those of the payloads.
struct Counters {
    uint32_t bytes = 0;
    uint32_t packets = 0;
};

/// In milliseconds; all 0 until the first has been measured.
struct RoundTrip {
    uint16_t last = 0;
    uint16_t average = 0;
    uint16_t min = 0;
    uint16_t max = 0;
};

/// What the peer last reported of our packets.
struct RemoteReport {
    ReportBlock block;
    uint32_t averageJitterMs = 0;
    RoundTrip rtt;
    /// How long a report of ours took to the peer, off by the difference between the two clocks.
    int32_t transitMs = 0;
};

/// What we last reported of the peer's packets.
struct ReceiveReport {
    ReportBlock block;
    uint32_t averageJitterMs = 0;
    /// Over the last ten seconds.
    uint32_t windowLossPercent = 0;
};

} // namespace rtc::qod
