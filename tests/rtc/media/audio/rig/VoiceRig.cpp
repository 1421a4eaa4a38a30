#include "tests/rtc/media/audio/rig/VoiceRig.h"

#include "rtc/media/devices/audio/MdlAudio.h"

#include <stdexcept>
#include <utility>

namespace support {
namespace {

using namespace qivmme;

void require(int result) {
    if (result != 0)
        throw std::runtime_error("the voice engine refused to set up a channel");
}

} // namespace

VoiceRig::VoiceRig()
    : _devices([this](std::span<int16_t> block) { audio::mixInto(block, _microphone); },
               [this](SoundSpan block) { audio::append(_played, block); }) {
    require(_engine->base().Init());
    require(Mdl_AudioInputStart(MdlAudioRemoteIo, 0, 0, false, false));
    require(Mdl_AudioOutputStart(MdlAudioRemoteIo, 0, 0));
}

AudioCodec VoiceRig::listed(const std::string& name, int packetMs) {
    AudioCodec codec;
    for (int index = 0; codec.name != name; ++index)
        require(_engine->codec().GetCodec(index, codec));
    codec.packetSize = codec.sampleRate * packetMs / 1000;
    return codec;
}

int VoiceRig::createChannel() {
    const int channel = _engine->base().CreateChannel();
    require(_engine->network().SetExternalTransport(channel, *this));
    return channel;
}

int VoiceRig::sender(const AudioCodec& codec) {
    const int channel = createChannel();
    require(_engine->codec().SetSendCodec(channel, codec));
    require(_engine->base().StartSend(channel));
    return channel;
}

int VoiceRig::receiver(int from) {
    const int channel = createChannel();
    _peers[from] = channel;
    _peers[channel] = from;
    require(_engine->base().StartReceive(channel));
    require(_engine->base().StartPlayout(channel));
    return channel;
}

Sound VoiceRig::speak(SoundSpan microphone) {
    for (_microphone = microphone; _microphone.size() >= audio::FrameSamples;
         _microphone = _microphone.subspan(audio::FrameSamples)) {
        _clock.advance(std::chrono::milliseconds(audio::FrameMs));
        _nowMs += audio::FrameMs;
        while (!_underWay.empty() && _underWay.begin()->first <= _nowMs) {
            const auto [channel, packet] = std::move(_underWay.extract(_underWay.begin()).mapped());
            _engine->network().ReceivedRTPPacket(channel, packet);
        }
        _engine->tick();
    }
    _microphone = {};
    return std::exchange(_played, {});
}

bool VoiceRig::sendRtp(int channel, rtc::ByteSpan packet, uint32_t info) {
    sent.push_back({channel, {packet.begin(), packet.end()}, info});
    carry(channel, packet, network(packet));
    return true;
}

bool VoiceRig::sendRtcp(int channel, rtc::ByteSpan packet) {
    carry(channel, packet, 0);
    return true;
}

void VoiceRig::carry(int channel, rtc::ByteSpan packet, std::optional<int> delayMs) {
    if (delayMs && _peers.contains(channel))
        _underWay.emplace(_nowMs + *delayMs, std::pair(_peers[channel], rtc::Bytes(packet.begin(), packet.end())));
}

} // namespace support
