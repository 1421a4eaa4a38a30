#include "rtc/media/audio/channel/VoiceChannel.h"

namespace qivmme::audio {
namespace {

constexpr uint32_t NoLevel = 255;
constexpr uint8_t SpeechFlag = 0x80;
/// Of each kind that a peer can cause, between two ticks.
constexpr size_t MaxWaiting = 64;
/// Repeats of what is lost in so long a silence would only come to be played late, and delay all speech after them.
constexpr int64_t OutageMs = 500;

} // namespace

VoiceChannel::VoiceChannel(int id) : _session(_send.clockRate()), _adaptiveRate(id, _session, _send) {
    _session.receiver().setOutageLength(OutageMs);
}

void VoiceChannel::capture(Frame frame, int64_t nowMs, TappedFrames& tapped) {
    _stages.processInput(frame, tapped);
    mixInto(frame, _relayed.pop());
    if (!_sending) {
        _send.skipFrame();
        return;
    }
    for (VoicePayload& payload : _send.add(frame))
        send(std::move(payload), nowMs);
}

void VoiceChannel::send(VoicePayload payload, int64_t nowMs) {
    const rtp::Payload packet{
        .data = payload.data,
        .type = payload.type,
        .timestamp = payload.timestamp,
        .marker = payload.marker,
        .captureMs = nowMs - payload.ageMs,
        .info = _tellsLevel ? payload.level : NoLevel,
        .elements = {.audioLevel = static_cast<uint8_t>(payload.level | (payload.speech ? SpeechFlag : 0))}};
    // A bare frame goes through the session only to be counted.
    rtp::OutgoingPacket outgoing = _session.sender().send(packet, nowMs);
    if (_send.codec().format.empty())
        _output.packets.push_back(std::move(outgoing));
    else
        _output.bareFrames.push_back(std::move(payload));
}

bool VoiceChannel::receive(rtc::Bytes packet, int64_t nowMs) {
    // A channel that only sends needs its peer's reports too.
    if (rtp::isRtcp(packet))
        return receiveRtcp(packet, nowMs);
    return _receiving && receiveRtp(std::move(packet), nowMs);
}

bool VoiceChannel::receiveRtp(rtc::Bytes packet, int64_t nowMs) {
    const std::optional<uint32_t> lastSource = _session.receiver().ssrc();
    const std::optional<rtp::IncomingPacket> incoming = _session.receiver().receive(std::move(packet), nowMs);
    if (!incoming)
        return false;
    if (lastSource != incoming->packet.ssrc())
        report(VoiceEvent::FirstPacket);
    if (_rtpSilence.onPacket(nowMs))
        report(VoiceEvent::PacketsAgain);
    _adaptiveRate.onPacket(*incoming, nowMs);
    const bool accepted = _receive.add(incoming->packet);
    _session.receiver().setClockRate(_receive.clockRate());
    return accepted;
}

bool VoiceChannel::receiveRtcp(rtc::ByteSpan datagram, int64_t nowMs) {
    std::optional<rtp::Feedback> feedback = _session.receiveRtcp(datagram, nowMs);
    if (!feedback)
        return false;
    _rtcpSilence.onPacket(nowMs);
    _adaptiveRate.onFeedback(*feedback, nowMs);
    if (feedback->report)
        _send.setReportedLoss(static_cast<int>(feedback->report->lossPercent));
    std::ranges::move(feedback->repetitions, std::back_inserter(_output.packets));
    for (rtp::RtcpApp& app : feedback->apps)
        if (_output.applicationPackets.size() < MaxWaiting)
            _output.applicationPackets.push_back(std::move(app));
    return true;
}

Frame VoiceChannel::render(TappedFrames& tapped) {
    Frame frame{};
    if (_receive.playing()) {
        frame = _receive.nextFrame();
        _stages.processOutput(frame, tapped);
    } else {
        _stages.output().clearLevel();
        _stages.output().taps().write(frame, tapped);
    }
    return frame;
}

ChannelOutput VoiceChannel::poll(int64_t nowMs) {
    while (auto packet = _dump ? _dump->poll(nowMs) : std::nullopt)
        if (!rtp::isRtcp(*packet))
            receiveRtp(std::move(*packet), nowMs);
    watchSilence(nowMs);
    if (_keepAlive)
        if (auto packet = _session.sender().keepAlive(_keepAlive->payloadType, _keepAlive->seconds * 1000, nowMs))
            _output.keepAlive = std::move(packet);
    if (sendsRtcp())
        _output.rtcp = _session.pollRtcp(nowMs);
    _output.fileEnded = _fileObserved && _stages.output().takeFileEnded();
    return std::exchange(_output, {});
}

void VoiceChannel::watchSilence(int64_t nowMs) {
    if (_receiving && _rtpSilence.poll(nowMs))
        report(VoiceEvent::RtpTimedOut);
    if (_receiving && _rtcpSilence.poll(nowMs))
        report(VoiceEvent::RtcpTimedOut);
}

void VoiceChannel::report(VoiceEvent event) {
    if (_output.events.size() < MaxWaiting)
        _output.events.push_back(event);
}

void VoiceChannel::setSending(bool sending) {
    _sending = sending;
    if (!sending)
        _send.dtmf().clear();
}

void VoiceChannel::setReceiving(bool receiving, int64_t nowMs) {
    if (!std::exchange(_receiving, receiving))
        setTimeouts(_rtpTimeoutSeconds, _rtcpTimeoutSeconds, nowMs);
}

void VoiceChannel::setTimeouts(int rtpSeconds, int rtcpSeconds, int64_t nowMs) {
    _rtpTimeoutSeconds = rtpSeconds;
    _rtcpTimeoutSeconds = rtcpSeconds;
    _rtpSilence.start(rtpSeconds * int64_t{1000}, nowMs);
    _rtcpSilence.start(rtcpSeconds * int64_t{1000}, nowMs);
}

bool VoiceChannel::setSendCodec(const AudioCodec& codec) {
    if (!_send.setCodec(codec))
        return false;
    _sendCodecSet = true;
    _session.sender().setClockRate(_send.clockRate());
    _adaptiveRate.restart();
    return true;
}

std::optional<AudioCodec> VoiceChannel::sendCodec() const {
    return _sendCodecSet ? std::optional(_send.codec()) : std::nullopt;
}

bool VoiceChannel::setLevelIndication(bool on, std::optional<int> extensionId) {
    using rtp::ExtensionMap;
    using rtp::ExtensionType;
    if (!on || !extensionId) {
        _session.removeExtension(ExtensionType::AudioLevel);
    } else if (*extensionId < ExtensionMap::FirstId || *extensionId > ExtensionMap::LastId) {
        return false;
    } else if (!_session.addExtension(ExtensionType::AudioLevel, *extensionId)) {
        // The id that was agreed with the peer goes before the one that ARS has from a setting.
        _session.removeExtension(ExtensionType::AudioArs);
        _session.addExtension(ExtensionType::AudioLevel, *extensionId);
    }
    _tellsLevel = on;
    return true;
}

void VoiceChannel::setLeastDelayMs(int ms) {
    _leastDelayMs = ms;
    _receive.buffer().setMinimumDelayMs(std::max(_leastDelayMs, _syncDelayMs));
}

void VoiceChannel::setSyncDelayMs(int ms) {
    _syncDelayMs = ms;
    _receive.buffer().setMinimumDelayMs(std::max(_leastDelayMs, _syncDelayMs));
}

std::optional<PlayoutPosition> VoiceChannel::playoutPosition(int speakerDelayMs) const {
    const std::optional<uint32_t> next = _receive.playingTimestamp();
    if (!next)
        return {};
    const int64_t clockRate = _receive.clockRate();
    PlayoutPosition position;
    position.delayMs = _receive.buffer().delayMs() + speakerDelayMs;
    position.rtpTimestamp = *next - static_cast<uint32_t>(speakerDelayMs * clockRate / 1000);
    if (const auto clock = _session.senderClock())
        position.senderNtpMs =
            clock->ntpMs + rtc::wrappingDistance(position.rtpTimestamp, clock->rtpTime) * int64_t{1000} / clockRate;
    return position;
}

} // namespace qivmme::audio
