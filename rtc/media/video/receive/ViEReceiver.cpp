#include "rtc/media/video/receive/ViEReceiver.h"

#include "rtc/media/api/VoiceEngine.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/media/video/receive/LipSync.h"
#include "rtc/src/toolbox/Stopwatch.h"

namespace qivmme {
namespace {

constexpr size_t MaxArrivals = 2048;
constexpr size_t MaxArrivalLength = 2048;
constexpr size_t MaxApplicationData = 10;
/// NACKs and the packets of a dump need the short tick; a channel without them can sleep longer.
constexpr int64_t ShortTickMs = 20;
constexpr int64_t LongTickMs = 100;

Vp8Settings vp8SettingsOf(const EncodeStage& stage) {
    return stage.codec() ? stage.codec()->vp8 : Vp8Settings{};
}

} // namespace

ViEReceiver::ViEReceiver(int channel, VideoLink& link, ViEEncoder& encoder, ChannelObservers& observers,
                         CallbackSlot<VoiceEngine>& voiceEngine)
    : _channel(channel), _link(link), _encoder(encoder), _observers(observers), _voiceEngine(voiceEngine),
      _decoding(channel, observers), _rateRequests(channel) {}

void ViEReceiver::run(std::function<void()> eachSecond) {
    _eachSecond = std::move(eachSecond);
    _thread = std::thread(&ViEReceiver::process, this);
}

void ViEReceiver::end() {
    if (!_thread.joinable())
        return;
    {
        const std::lock_guard lock(_mutex);
        _ending = true;
    }
    _changed.notify_one();
    _thread.join();
    setVoiceChannel(std::nullopt);
}

ViEReceiver::Reception ViEReceiver::setReception(Reception reception) {
    if (reception == Reception::All && _reception != Reception::All)
        _timeouts.lock()->restart(rtc::monotonicMs());
    return _reception.exchange(reception);
}

void ViEReceiver::setTimeouts(int longSeconds, int shortSeconds) {
    _timeouts.lock()->setLimits(int64_t{longSeconds} * 1000, int64_t{shortSeconds} * 1000, rtc::monotonicMs());
}

void ViEReceiver::playDump(std::optional<rtp::RtpDumpReader> dump) {
    const std::lock_guard lock(_mutex);
    _dump.reset();
    if (dump)
        _dump.emplace(std::move(*dump), rtc::monotonicMs());
}

void ViEReceiver::setVoiceChannel(std::optional<int> voiceChannel) {
    if (_voice.isSet()) {
        _voice.set(nullptr);
        _link.rtp()->receiver.frames().setExtraDelay(0);
        _voiceEngine.call([&](VoiceEngine& engine) { engine.videoSync().SetMinimumPlayoutDelay(_voiceChannel, 0); });
    }
    if (voiceChannel) {
        _voiceChannel = *voiceChannel;
        _voice.set(&_voiceChannel);
    }
}

bool ViEReceiver::enqueue(rtc::ByteSpan packet, const PacketSource& source) {
    if (packet.size() > MaxArrivalLength)
        return false;
    if (_reception < (rtp::isRtcp(packet) ? Reception::RtcpOnly : Reception::All))
        return true;
    {
        const std::lock_guard lock(_mutex);
        if (_arrivals.size() >= MaxArrivals)
            return false;
        _arrivals.push_back({{packet.begin(), packet.end()}, source, rtc::monotonicMs()});
    }
    _changed.notify_one();
    return true;
}

bool ViEReceiver::requestKeyFrame() {
    const KeyFrameRequestMethod method = settings()->keyFrameMethod;
    const bool byPli = method == KeyFrameRequestMethod::Pli || _encoder.withStage(vp8SettingsOf).pictureLossIndication;
    const auto rtp = _link.rtp();
    const bool asked = byPli && rtp->session.sendPictureLoss();
    return (method == KeyFrameRequestMethod::Fir && rtp->session.sendFullIntraRequest()) || asked;
}

void ViEReceiver::process() {
    pthread_setname_np(pthread_self(), "video channel");
    int64_t nextReportMs = rtc::monotonicMs() + 1000;
    while (auto arrivals = nextArrivals()) {
        const Settings current = *settings();
        for (Arrival& arrival : *arrivals)
            receive(std::move(arrival), current);
        if (_reception == Reception::All) {
            reportTimeouts();
            decodeDueFrame(current);
            askForKeyFrameIfStuck(current);
        }
        if (current.keepAlive)
            keepAlive(*current.keepAlive);
        if (_reception != Reception::Nothing || _link.isSending())
            _link.sendDueRtcp();
        if (const int64_t nowMs = rtc::monotonicMs(); nowMs >= nextReportMs) {
            nextReportMs = std::max(nextReportMs + 1000, nowMs + 500);
            report();
        }
    }
}

std::optional<std::vector<ViEReceiver::Arrival>> ViEReceiver::nextArrivals() {
    int64_t waitMs = _link.rtp()->session.rtcpOn() ? ShortTickMs : LongTickMs;
    if (const auto dueMs = _link.rtp()->receiver.frames().nextDueMs(); dueMs && _reception == Reception::All)
        waitMs = std::min(waitMs, *dueMs - rtc::monotonicMs());

    std::unique_lock lock(_mutex);
    _changed.wait_for(lock, std::chrono::milliseconds(_dump ? std::min(waitMs, ShortTickMs) : waitMs),
                      [&] { return _ending || !_arrivals.empty(); });
    if (_ending)
        return {};
    const int64_t nowMs = rtc::monotonicMs();
    while (auto packet = _dump && _arrivals.size() < MaxArrivals ? _dump->poll(nowMs) : std::nullopt)
        _arrivals.push_back({std::move(*packet), {}, nowMs, true});
    return std::exchange(_arrivals, {});
}

void ViEReceiver::receive(Arrival arrival, const Settings& settings) {
    auto packet = arrival.clear ? std::move(arrival.packet) : _link.port().admit(arrival.packet, arrival.source);
    if (packet && rtp::isRtcp(*packet))
        receiveRtcp(*packet, arrival.timeMs);
    else if (packet)
        receiveRtp(std::move(*packet), arrival.timeMs, settings);
}

void ViEReceiver::receiveRtp(rtc::Bytes packet, int64_t arrivalMs, const Settings& settings) {
    std::optional<rtp::IncomingPacket> incoming;
    {
        const auto rtp = _link.rtp();
        incoming = rtp->session.receiver().receive(std::move(packet), arrivalMs);
        if (!incoming)
            return;
        rtp->receiver.add(*incoming, arrivalMs);
        if (settings.tmmbr && rtp->session.rtcpOn())
            _rateRequests.onPacket(*incoming, rtp->session, arrivalMs);
    }
    _timeouts.lock()->onRtp(arrivalMs);
    if (const auto& item = incoming->extensions.application)
        _observers.rtp.call([&](ViERTPObserver& observer) {
            const auto data = rtc::ByteSpan(item->data).first(std::min(item->data.size(), MaxApplicationData));
            observer.onRtpApplicationData(_channel, item->subtype, data, incoming->packet.timestamp());
        });
}

void ViEReceiver::receiveRtcp(rtc::ByteSpan datagram, int64_t arrivalMs) {
    const auto feedback = _link.rtp()->session.receiveRtcp(datagram, arrivalMs);
    if (!feedback)
        return;
    _timeouts.lock()->onRtcp(arrivalMs);
    _link.sendPackets(feedback->repetitions);
    _encoder.onFeedback(*feedback);
    if (feedback->maxBitrateBps)
        settings()->allowedKbps = *feedback->maxBitrateBps / 1000;
    for (const rtp::RtcpApp& app : feedback->apps)
        _observers.rtcp.call([&](ViERTCPObserver& observer) {
            observer.onRtcpApplicationData(_channel, app.subtype, app.name, app.data);
        });
}

/// One in each turn of the thread, so that a slow decoder chooses among all that has arrived and holds up no request.
void ViEReceiver::decodeDueFrame(const Settings& settings) {
    const auto due = _link.rtp()->receiver.frames().take(rtc::monotonicMs());
    if (!due)
        return;
    _shown = {due->frame.timestamp, due->scheduledMs};
    if (!_decoding.decode(due->frame, settings.enhanceColors))
        _link.rtp()->receiver.frames().onDecodeError();
    else if (_decoding.keepsLastFrame() && _encoder.withStage(vp8SettingsOf).rpsi)
        acknowledge(due->frame);
}

void ViEReceiver::acknowledge(const ReceivedFrame& frame) {
    rtc::Bytes name = codingOf(frame.codec)->nameOfFrame(frame.payloadHead);
    if (!name.empty())
        _link.rtp()->session.sendReferenceSelection(frame.payloadType, std::move(name));
}

void ViEReceiver::askForKeyFrameIfStuck(const Settings& settings) {
    if (const auto rtp = _link.rtp();
        !_keyFrameWish.take(rtp->receiver.frames(), rtp->session.rttMs(), rtc::monotonicMs()))
        return;
    requestKeyFrame();
    if (settings.keyFrameCallback)
        _observers.decoder.call([&](ViEDecoderObserver& observer) { observer.onKeyFrameWanted(_channel); });
}

void ViEReceiver::reportTimeouts() {
    const auto kinds = _timeouts.lock()->poll(rtc::monotonicMs());
    for (const PacketTimeoutKind kind : kinds)
        _observers.network.call([&](ViENetworkObserver& observer) { observer.onPacketTimeout(_channel, kind); });
}

void ViEReceiver::keepAlive(const KeepAlive& keepAlive) {
    const auto packet =
        _link.rtp()->session.sender().keepAlive(keepAlive.payloadType, keepAlive.intervalMs, rtc::monotonicMs());
    if (packet)
        _link.port().sendRtp(*packet);
}

void ViEReceiver::report() {
    const int pictures = _reception == Reception::All ? _decoding.report() : 0;
    const EncodeSize size{static_cast<uint16_t>(_decoding.codec().width),
                          static_cast<uint16_t>(_decoding.codec().height)};
    const int sendClass = _encoder.withStage([&](EncodeStage& stage) {
        if (pictures > 0)
            stage.rate().optimizer().OnDecodeLoad(size, static_cast<float>(pictures));
        _rateRequests.setLimit(stage.rate().receiveLimit());
        return stage.rate().networkClass();
    });
    const std::pair classes(_rateRequests.networkClass(), sendClass);
    if (std::exchange(_networkClasses, classes) != classes)
        _observers.network.call(
            [&](ViENetworkObserver& observer) { observer.onNetworkClasses(_channel, classes.first, classes.second); });
    _voice.call([&](int voiceChannel) { synchronise(voiceChannel); });
    _eachSecond();
}

void ViEReceiver::synchronise(int voiceChannel) {
    const auto videoClock = _link.rtp()->session.senderClock();
    const auto shown = std::exchange(_shown, std::nullopt);
    _voiceEngine.call([&](VoiceEngine& engine) {
        PlayoutPosition sound;
        LipSync sync;
        if (videoClock && shown && engine.videoSync().GetPlayoutPosition(voiceChannel, sound) == 0 && sound.senderNtpMs)
            sync = LipSync::between(sound, rtc::monotonicMs(), *videoClock, shown->timestamp, shown->scheduledMs);
        engine.videoSync().SetMinimumPlayoutDelay(voiceChannel, sync.minimumAudioDelayMs);
        _link.rtp()->receiver.frames().setExtraDelay(sync.videoDelayMs);
    });
}

} // namespace qivmme
