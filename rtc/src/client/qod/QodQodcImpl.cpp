#include "rtc/src/client/qod/QodQodcImpl.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/client/qod/JamDetector.h"
#include "rtc/src/client/qod/JamVerdict.h"
#include "rtc/src/client/qod/KeyFrameRequestFilter.h"
#include "rtc/src/client/qod/PicturePacer.h"
#include "rtc/src/client/qod/QodReceiveStatistics.h"
#include "rtc/src/client/qod/QodSender.h"
#include "rtc/src/client/qod/QodcReceiver.h"
#include "rtc/src/client/qod/QodcSender.h"
#include "rtc/src/client/qod/ReceiveHistory.h"
#include "rtc/src/toolbox/Sequence.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <map>
#include <utility>

namespace rtc::qod {
namespace {

constexpr size_t HistorySize = 512;
constexpr Ms NackInterval = 31;
constexpr Ms ShortestWadTimeout = 1000;
/// How long after the round trip a request for a key frame is sent again. A phone needs a turn, the time until the next
/// picture and the encoder's, and another make would answer a copy that came sooner with a second key frame.
constexpr Ms PhonesKeyFrameMs = 100;
constexpr Ms ServersKeyFrameMs = 20;
constexpr Ms AssumedRoundTrip = 400;
/// From then on the server gets further copies. One that came a second later would pass for a new request.
constexpr Ms KeyFrameRequestInterval = 250;
constexpr Ms LastKeyFrameRequestCopy = 800;
/// Enough for the sound and a small picture.
constexpr uint32_t JammedUploadBps = 100'000;

Now currentTime() {
    return {monotonicMs(), static_cast<uint32_t>(wallMs())};
}

} // namespace

/// What a step has decided under the state's lock. It is sent and told once the lock is released.
struct QodQodcImpl::Outbox {
    QodSender::Packets datagrams;
    std::optional<KeyFrameRequest> keyFrameRequest;
    /// With its application type.
    std::optional<std::pair<uint16_t, LayerRequest>> layerRequest;
    std::optional<uint8_t> peerFrameRate;
    std::optional<std::pair<BitrateKind, uint32_t>> bitrate;
    std::optional<Bytes> appData;
    std::optional<uint8_t> lossPercent;
};

/// All of the session that the state's lock guards. None of it calls out.
struct QodQodcImpl::State {
    std::string name;
    uint16_t selfIdx = 0;

    QodSender sender;
    QodcSender controlSender;
    QodcReceiver controlReceiver;
    QodReceiveStatistics statistics;
    ReceiveHistory duplicates;
    BitrateStats receiveRate;
    DelayDetector delayDetector;
    PicturePacer pacer;
    JamDetector jamDetector;
    JamVerdict jamVerdict;
    Jam jam = Jam::None;
    /// The peer has asked for a rate; until then nothing is known of the link.
    bool knowsTarget = false;

    SessionSettings settings;
    std::optional<Ms> lastNackTime;
    /// By the time at which they are due. A key frame that comes before makes them needless.
    std::multimap<Ms, KeyFrameRequest> keyFrameRequestCopies;
    KeyFrameRequestFilter keyFrameRequests;

    explicit State(std::string sessionName) : name(std::move(sessionName)) { configure({}); }
    void configure(const SessionSettings& changed);
    void setRates(const RateSettings& rates);

    const RoundTrip& rtt() const { return controlReceiver.report().rtt; }

    std::optional<Bytes> build(QodcInfo items) const {
        items.senderIndex = selfIdx;
        return buildQodc(items);
    }
    void queue(QodcInfo items, Outbox& out) const { out.datagrams.push_back(build(std::move(items)).value()); }

    void report(Now now, Outbox& out);
    void requestMissing(Ms now, Outbox& out);
    void repeatWads(Ms now, Outbox& out);
    void planKeyFrameRequestCopies(const KeyFrameRequest& request, Ms now);
    void repeatKeyFrameRequests(Ms now, Outbox& out);
    void onNewPacket(const QodHeaderInfo& header, Ms now);
    void noticeJam(Ms now, Outbox& out);
    void sendWaitingPictures(Now now, Outbox& out);
    void setUploadTarget(uint32_t bps, Outbox& out);
    void onControl(QodcInfo info, Ms now, Outbox& out);
    void onLayerRequest(const Wad& wad, Outbox& out);
};

void QodQodcImpl::State::configure(const SessionSettings& changed) {
    settings = changed;
    sender.history.setSize(settings.nackHistory ? HistorySize : 0);
    duplicates.setSize(settings.nackHistory ? HistorySize : 0);
    statistics.reportsLossBeforeRepair = settings.reportsLossBeforeRepair;
    sender.prober.enabled = settings.detectsUpload;
    sender.prober.params = settings.detection;
    setRates(settings.rates);
}

void QodQodcImpl::State::setRates(const RateSettings& rates) {
    controlReceiver.fixedUploadKbps = rates.fixedUpload;
    controlSender.fixedDownloadKbps = rates.fixedDownload;
    controlSender.requestedKbps = rates.startDownload;
}

void QodQodcImpl::State::report(Now now, Outbox& out) {
    if (!controlSender.isReportDue(now.ms))
        return;
    auto block = statistics.GetReportBlock(now.ms);
    if (block)
        controlReceiver.echoSenderReport(*block, now.ms);
    queue({.senderReport = controlSender.senderReport(sender.counters(), now),
           .reportBlock = block,
           .bitrate = controlSender.bitrateRequest(rtt().last, now.ms)},
          out);
    if (controlSender.rateController.initialized())
        out.bitrate = {BitrateKind::DownloadEstimate, controlSender.downloadEstimate()};
}

void QodQodcImpl::State::requestMissing(Ms now, Outbox& out) {
    if (!settings.nackRequests || rtt().last >= settings.nackHighRttThreshold ||
        (lastNackTime && now - *lastNackTime < NackInterval))
        return;
    lastNackTime = now;
    if (auto missing = statistics.takeNackList(settings.nackHistoryTime, now); !missing.empty())
        queue({.nacks = std::move(missing)}, out);
}

void QodQodcImpl::State::repeatWads(Ms now, Outbox& out) {
    for (Wad& wad : controlSender.wads.takeOverdue(std::max<Ms>(ShortestWadTimeout, 2 * rtt().last + 20), now)) {
        vyx::log(vyx::LogInfo, "%s, [QodQodcImpl::Process] resend WAD, selfIdx=%u, appType=%u", name.c_str(), selfIdx,
                 wad.appType);
        queue({.wad = std::move(wad)}, out);
    }
}

/// Nobody acknowledges the request, and losses come in bursts.
void QodQodcImpl::State::planKeyFrameRequestCopies(const KeyFrameRequest& request, Ms now) {
    // Unknown as long as we have sent no media.
    const Ms roundTrip = rtt().last ? rtt().last : AssumedRoundTrip;
    if (!settings.isWithServer) {
        if (const Ms after = roundTrip + PhonesKeyFrameMs; after <= LastKeyFrameRequestCopy)
            keyFrameRequestCopies.emplace(now + after, request);
        return;
    }
    keyFrameRequestCopies.emplace(now, request);
    for (Ms after = roundTrip + ServersKeyFrameMs; after <= LastKeyFrameRequestCopy; after += KeyFrameRequestInterval)
        keyFrameRequestCopies.emplace(now + after, request);
}

void QodQodcImpl::State::repeatKeyFrameRequests(Ms now, Outbox& out) {
    // Through a full queue the key frame only comes later, and a second one, of another make, would lengthen the queue.
    if (!settings.isWithServer && jamDetector.fullSince())
        keyFrameRequestCopies.clear();
    while (!keyFrameRequestCopies.empty() && keyFrameRequestCopies.begin()->first <= now)
        queue({.keyFrameRequest = keyFrameRequestCopies.extract(keyFrameRequestCopies.begin()).mapped()}, out);
}

void QodQodcImpl::State::onNewPacket(const QodHeaderInfo& header, Ms now) {
    delayDetector.update(header, now);
    jamDetector.onPacket(wrappingDistance(static_cast<uint32_t>(wallMs()), header.sendTime), now);
    if (jamDetector.fullSince())
        statistics.noteFullQueue();
    // A room has one screen, and a request for it may name the one who asks.
    if (LayerFlags(header.flagByte).isSwitchingPoint)
        std::erase_if(keyFrameRequestCopies, [&](const auto& copy) {
            return copy.second.streamType == header.type &&
                   (header.type == PacketType::Screen || copy.second.targetIndex == header.senderIndex);
        });
}

void QodQodcImpl::State::noticeJam(Ms now, Outbox& out) {
    const Jam before = std::exchange(jam, jamVerdict.judge(settings.isWithServer && jamDetector.isJammed(now), now));
    pacer.hold(jam == Jam::Possible);
    if (jam == Jam::Certain && before != Jam::Certain) {
        // What was held back would keep the queue full, and smaller pictures follow.
        if (before == Jam::Possible)
            pacer.dropWaiting();
        setUploadTarget(sender.targetBps, out);
    }
}

void QodQodcImpl::State::sendWaitingPictures(Now now, Outbox& out) {
    while (const auto packet = pacer.takeDue(sender.targetBps, now.ms)) {
        PacketBuffer buffer;
        const ByteSpan datagram = sender.media(packet->header, packet->payload, now, buffer);
        out.datagrams.emplace_back(datagram.begin(), datagram.end());
    }
}

void QodQodcImpl::State::setUploadTarget(uint32_t bps, Outbox& out) {
    knowsTarget = true;
    sender.targetBps = jam == Jam::Certain ? std::min(bps, JammedUploadBps) : bps;
    out.bitrate = {BitrateKind::UploadTarget, sender.targetBps};
}

void QodQodcImpl::State::onControl(QodcInfo info, Ms now, Outbox& out) {
    if (info.senderReport) {
        controlReceiver.onSenderReport(*info.senderReport, now);
        jamDetector.onReport(now);
    }
    if (const auto& block = info.reportBlock) {
        const std::optional<Ms> sent = controlSender.sendTimeOfReport(block->lastSenderReport);
        out.lossPercent = controlReceiver.onReportBlock(*block, sent, sender.newestSeq(), now);
        if (sent && info.senderReport)
            jamVerdict.onArrival(
                wrappingDistance(info.senderReport->time - block->delaySinceLastSenderReport, block->lastSenderReport),
                *sent, jamDetector.fullSince(), now);
    }

    if (info.keyFrameRequest && keyFrameRequests.isNew(*info.keyFrameRequest, now))
        out.keyFrameRequest = info.keyFrameRequest;
    sender.retransmit(info.nacks, rtt().average, now, out.datagrams);
    if (const auto& wad = info.wad) {
        // An old one too, or the peer would go on repeating it.
        queue({.wadAck = WadAck{wad->appType, wad->seq}}, out);
        if (wad->appType == kWADVideo || wad->appType == kWADSCREEN)
            onLayerRequest(*wad, out);
        else if (wad->appType == WadFrameRate)
            out.peerFrameRate = wad->data.empty() ? 0 : wad->data.front();
    }
    if (info.wadAck)
        controlSender.wads.acknowledge(*info.wadAck);
    if (info.bitrate)
        setUploadTarget(controlReceiver.fixedUploadKbps ? *controlReceiver.fixedUploadKbps * 1000 : *info.bitrate, out);
    out.appData = std::move(info.appData);
}

void QodQodcImpl::State::onLayerRequest(const Wad& wad, Outbox& out) {
    LayerRequest request = LayerRequest::decode(wad.data);
    const auto [entry, isFirst] = controlReceiver.lastWadSeq.try_emplace({wad.appType, request.toIndex});
    uint16_t& last = entry->second;
    if (!isFirst && wad.seq <= last && (wad.seq >= 255 || last <= 0xff00)) {
        vyx::log(vyx::LogInfo,
                 "%s, [TriggerCallbacksFromQODCPacket] receive old kWADVideo packet, ignore it, lastSeq=%u, "
                 "receiveSeq=%u",
                 name.c_str(), last, wad.seq);
        return;
    }
    // The request that went missing may have asked for a key frame.
    if (isFirst || wad.seq != last + 1) {
        vyx::log(vyx::LogInfo, "%s, [TriggerCallbacksFromQODCPacket] appSeq skip, set needFIR to true", name.c_str());
        request.needIDR = true;
    }
    last = wad.seq;
    out.layerRequest = {wad.appType, request};
}

QodQodcImpl::QodQodcImpl(std::string name) : _state(std::make_unique<State>(std::move(name))) {}

QodQodcImpl::~QodQodcImpl() = default;

// Settings

void QodQodcImpl::SetName(std::string name) {
    const std::lock_guard lock(_stateMutex);
    _state->name = std::move(name);
}

void QodQodcImpl::SetSelfIndex(uint16_t index) {
    const std::lock_guard lock(_stateMutex);
    _state->selfIdx = index;
}

void QodQodcImpl::RegisterSendTransport(QodTransport* transport) {
    {
        const std::lock_guard lock(_stateMutex);
        vyx::log(vyx::LogInfo, "%s, QodQodcImpl::RegisterSendTransport", _state->name.c_str());
    }
    const std::lock_guard lock(_transportMutex);
    _transport = transport;
}

void QodQodcImpl::SetFeedbackObserver(QodcFeedbackObserver* observer) {
    const std::lock_guard lock(_observerMutex);
    _feedbackObserver = observer;
}

void QodQodcImpl::SetNetworkObserver(QodcNetworkObserver* observer) {
    const std::lock_guard lock(_observerMutex);
    _networkObserver = observer;
}

void QodQodcImpl::configure(const SessionSettings& settings) {
    const DetectParams& detection = settings.detection;
    vyx::log(vyx::LogDetail, "[SetNackHistoryTime] _nack_history_time=%u", settings.nackHistoryTime);
    vyx::log(vyx::LogDetail, "[SetNackHighRttThreshold] _nack_high_rtt_threshold=%d",
             static_cast<int>(settings.nackHighRttThreshold));
    vyx::log(vyx::LogDetail,
             "[SetUpBandWidthDetectParam]small_detect_interval=%u, large_detect_interval=%u,detect_close_threshold=%u,"
             "            detect_max_time=%u,first_detect_time=%u, first_detect_max_bitrate=%u",
             detection.smallInterval, detection.largeInterval, detection.closeThresholdPercent, detection.maxTime,
             detection.firstTime, detection.firstMaxBitrate);
    const std::lock_guard lock(_stateMutex);
    _state->configure(settings);
}

void QodQodcImpl::setRates(const RateSettings& rates) {
    const std::lock_guard lock(_stateMutex);
    _state->setRates(rates);
}

void QodQodcImpl::SetRequiredUploadBitrate(uint32_t bps) {
    const std::lock_guard lock(_stateMutex);
    _state->sender.prober.requiredBps = bps;
}

// Sending

int QodQodcImpl::BuildQODheaderAndSend(uint16_t senderIndex, uint8_t layerId, PacketType type, uint8_t flagByte,
                                       ByteSpan payload) {
    std::unique_lock lock(_stateMutex);
    if (payload.size() > MaxPayload) {
        vyx::log(vyx::LogWarning, "%s, %s payload length %zu exceed mtu %zu", _state->name.c_str(), __func__,
                 payload.size(), Mtu);
        return -1;
    }
    const QodHeader header{senderIndex, layerId, type, flagByte};
    const Now now = currentTime();
    if (_state->settings.isWithServer && _state->knowsTarget && type != PacketType::Audio &&
        _state->pacer.keeps(header, payload, _state->sender.targetBps, now.ms))
        return 0;
    PacketBuffer buffer;
    const ByteSpan datagram = _state->sender.media(header, payload, now, buffer);
    lock.unlock();
    return send(datagram).value_or(0);
}

int QodQodcImpl::RequestKeyFrame(uint16_t targetIndex, PacketType streamType) {
    std::unique_lock lock(_stateMutex);
    const KeyFrameRequest request = _state->controlSender.keyFrameRequest(targetIndex, streamType);
    _state->planKeyFrameRequestCopies(request, monotonicMs());
    const auto datagram = _state->build({.keyFrameRequest = request});
    lock.unlock();
    return sendControl(datagram);
}

int QodQodcImpl::SendSvcLevelRequest(uint16_t toIndex, uint16_t appType, const LayerLevels& levels, bool needIDR) {
    {
        const std::lock_guard lock(_stateMutex);
        vyx::log(vyx::LogInfo,
                 "%s, [QodQodcImpl::SendSvcLevelRequest] selfIdx=%u, toIndex=%u, appType=%u, "
                 "temporalLevels=[%u,%u,%u,%u], needIDR=%d",
                 _state->name.c_str(), _state->selfIdx, toIndex, appType, levels[0], levels[1], levels[2], levels[3],
                 needIDR);
    }
    return SendWad(appType, LayerRequest{toIndex, levels, needIDR}.encode());
}

int QodQodcImpl::SendWad(uint16_t appType, ByteSpan data) {
    if (data.size() > Wad::MaxData)
        return -1;
    std::unique_lock lock(_stateMutex);
    const auto datagram = _state->build({.wad = _state->controlSender.wads.add(appType, data, monotonicMs())});
    lock.unlock();
    return sendControl(datagram);
}

int QodQodcImpl::SendAppData(ByteSpan data) {
    std::unique_lock lock(_stateMutex);
    const auto datagram = _state->build({.appData = Bytes(data.begin(), data.end())});
    lock.unlock();
    return datagram->size() > ControlHeaderSize ? sendControl(datagram) : -1;
}

std::optional<int> QodQodcImpl::send(ByteSpan datagram) {
    const std::lock_guard lock(_transportMutex);
    return _transport ? std::optional(_transport->SendPacket(datagram)) : std::nullopt;
}

int QodQodcImpl::sendControl(const std::optional<Bytes>& datagram) {
    return datagram && send(*datagram).value_or(-1) >= 0 ? 0 : -1;
}

// Receiving, and the periodic step

bool QodQodcImpl::ReceiveMedia(const QodHeaderInfo& header) {
    const std::lock_guard lock(_stateMutex);
    State& state = *_state;
    const Ms now = monotonicMs();
    const bool isPadding = header.type == PacketType::Padding;
    if (isPadding || state.statistics.add(header, now))
        state.onNewPacket(header, now);
    state.receiveRate.Add(header.payloadLength, now);

    ReceiveRateController& controller = state.controlSender.rateController;
    controller.input(state.delayDetector.state(), state.receiveRate.Rate(now), now);
    state.delayDetector.setNearLimit(controller.isNearLimit());
    return !isPadding && state.duplicates.Check(header);
}

bool QodQodcImpl::ReceiveQodc(ByteSpan datagram) {
    auto info = parseQodc(datagram);
    if (!info)
        return false;
    Outbox outbox;
    {
        const std::lock_guard lock(_stateMutex);
        _state->onControl(std::move(*info), monotonicMs(), outbox);
    }
    deliver(outbox);
    return true;
}

void QodQodcImpl::Process() {
    Outbox outbox;
    {
        const std::lock_guard lock(_stateMutex);
        State& state = *_state;
        const Now now = currentTime();
        state.report(now, outbox);
        state.noticeJam(now.ms, outbox);
        state.sendWaitingPictures(now, outbox);
        state.requestMissing(now.ms, outbox);
        state.repeatWads(now.ms, outbox);
        state.repeatKeyFrameRequests(now.ms, outbox);
        state.sender.probe(state.selfIdx, state.controlReceiver.report().block.fractionLost, now, outbox.datagrams);
        state.sender.keepAlive(state.selfIdx, now, outbox.datagrams);
    }
    deliver(outbox);
}

void QodQodcImpl::deliver(const Outbox& outbox) {
    for (const Bytes& datagram : outbox.datagrams)
        send(datagram);

    const std::lock_guard lock(_observerMutex);
    if (_feedbackObserver) {
        if (const auto& request = outbox.keyFrameRequest)
            _feedbackObserver->OnKeyFrameRequest(request->targetIndex, request->streamType);
        if (outbox.layerRequest) {
            const auto& [appType, request] = *outbox.layerRequest;
            _feedbackObserver->OnReceivedSvcLevelRequset(request.toIndex, appType, request.levels, request.needIDR);
        }
        if (outbox.peerFrameRate)
            _feedbackObserver->OnPeerFrameRate(*outbox.peerFrameRate);
    }
    if (_networkObserver) {
        if (outbox.bitrate)
            _networkObserver->OnBitrate(outbox.bitrate->first, outbox.bitrate->second);
        if (outbox.appData)
            _networkObserver->OnAppData(*outbox.appData);
        if (outbox.lossPercent)
            _networkObserver->OnLossRate(*outbox.lossPercent);
    }
}

// Figures

Counters QodQodcImpl::GetSendCounters() const {
    const std::lock_guard lock(_stateMutex);
    return _state->sender.counters();
}

uint32_t QodQodcImpl::GetSendRate() const {
    const std::lock_guard lock(_stateMutex);
    return _state->sender.rate(monotonicMs());
}

Counters QodQodcImpl::GetReceiveCounters() const {
    const std::lock_guard lock(_stateMutex);
    return _state->statistics.counters();
}

uint32_t QodQodcImpl::GetReceiveRate() const {
    const std::lock_guard lock(_stateMutex);
    return _state->receiveRate.Rate(monotonicMs());
}

RoundTrip QodQodcImpl::GetRtt() const {
    const std::lock_guard lock(_stateMutex);
    return _state->rtt();
}

RemoteReport QodQodcImpl::GetRemoteReport() const {
    const std::lock_guard lock(_stateMutex);
    return _state->controlReceiver.report();
}

std::optional<ReceiveReport> QodQodcImpl::GetReceiveReport() const {
    const std::lock_guard lock(_stateMutex);
    return _state->statistics.lastReport();
}

Jam QodQodcImpl::jam() const {
    const std::lock_guard lock(_stateMutex);
    return _state->jam;
}

uint32_t QodQodcImpl::GetTargetUploadBitrate() const {
    const std::lock_guard lock(_stateMutex);
    return _state->sender.targetBps;
}

uint32_t QodQodcImpl::GetDownloadEstimate() const {
    const std::lock_guard lock(_stateMutex);
    return _state->controlSender.downloadEstimate();
}

uint32_t QodQodcImpl::GetDownloadLevel() const {
    const std::lock_guard lock(_stateMutex);
    return _state->controlSender.rateController.level();
}

} // namespace rtc::qod
