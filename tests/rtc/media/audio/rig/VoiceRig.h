#pragma once

#include "rtc/media/audio/front/SimulatedVoiceEngine.h"
#include "rtc/media/devices/audio/TestSound.h"
#include "rtc/src/clock/Clock.h"
#include "tests/support/sound/Sound.h"

#include <map>

namespace support {

/// A voice engine on a frozen clock, with a microphone and a speaker in memory and one network for all its channels.
class VoiceRig : private qivmme::Transport {
public:
    struct Sent {
        int channel;
        rtc::Bytes packet;
        uint32_t level;
    };
    /// Gives an RTP packet's delay in milliseconds, or none to lose it.
    using Network = std::function<std::optional<int>(rtc::ByteSpan packet)>;

    VoiceRig();

    qivmme::VoiceEngine& engine() { return *_engine; }
    /// As the engine lists it, but for the packet length.
    qivmme::AudioCodec listed(const std::string& name, int packetMs = 20);

    /// A channel that sends with this codec.
    int sender(const qivmme::AudioCodec& codec);
    /// A channel that plays what `from` sends, and whose own packets go back to it.
    int receiver(int from);

    /// Runs for as long as the microphone has sound, and gives what the speaker has played.
    Sound speak(SoundSpan microphone);
    Sound wait(double seconds) { return speak(Sound(static_cast<size_t>(seconds * qivmme::audio::SampleRate))); }

    Network network = [](rtc::ByteSpan) { return 0; };
    std::vector<Sent> sent;

private:
    int createChannel();
    bool sendRtp(int channel, rtc::ByteSpan packet, uint32_t info) override;
    bool sendRtcp(int channel, rtc::ByteSpan packet) override;
    void carry(int channel, rtc::ByteSpan packet, std::optional<int> delayMs);

    rtc::DrivenClock _clock;
    int64_t _nowMs = 0;
    SoundSpan _microphone;
    Sound _played;
    qivmme::TestSound _devices;
    std::map<int, int> _peers;
    /// By the time of arrival, with the channel that they go to.
    std::multimap<int64_t, std::pair<int, rtc::Bytes>> _underWay;
    std::unique_ptr<qivmme::audio::SimulatedVoiceEngine> _engine = qivmme::audio::SimulatedVoiceEngine::Create();
};

} // namespace support
