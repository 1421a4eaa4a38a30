#pragma once

#include "rtc/media/audio/channel/DtmfSender.h"
#include "rtc/media/audio/codecs/Codecs.h"
#include "rtc/media/audio/processing/VoiceDetector.h"

namespace qivmme::audio {

/// Turns a channel's frames into payloads: speech, comfort noise in its pauses, telephone keys, and redundancy.
class SendStream {
public:
    struct Settings {
        bool leavesPausesOut = false;
        bool opusHybrid = false;
        AmrFormat amrFormat = AmrFormat::OctetAligned;
        AmrFormat amrWbFormat = AmrFormat::OctetAligned;
        FecMode fec = FecMode::Off;
        std::optional<uint8_t> redType;
        std::optional<uint8_t> noiseType16kHz;
        std::optional<uint8_t> noiseType32kHz;
    };

    /// It starts with PCMU.
    SendStream();

    Settings& settings() { return _settings; }
    DtmfSender& dtmf() { return _dtmf; }

    /// False for a codec that can't be sent.
    bool setCodec(const AudioCodec& codec);
    const AudioCodec& codec() const { return _codec; }
    int clockRate() const { return _clockRate; }

    /// Departs from the codec's record, from the next packet on and until the next setCodec.
    void setRate(int bitRate, int packetMs);
    int bitRate() const { return _bitRate; }
    int packetMs() const { return _packetSamples / SamplesPerMs; }
    void setReportedLoss(int percent) { _reportedLossPercent = percent; }

    /// The payloads that the frame completes.
    std::vector<VoicePayload> add(Frame frame);
    /// In place of `add` while nothing is sent, so that the time stamps keep up with the time.
    void skipFrame();

private:
    uint32_t inClockUnits(size_t samples) const { return uint32_t(samples * _clockRate / SampleRate); }
    void dropWaiting();
    EncoderSettings encoderSettings() const;
    std::optional<VoicePayload> packetize(SampleSpan sound);
    std::optional<VoicePayload> describePause(VoicePayload payload, SampleSpan sound);
    void addRedundancy(VoicePayload& payload);

    Settings _settings;
    AudioCodec _codec;
    std::unique_ptr<Encoder> _encoder;
    int _clockRate = 0;
    int _bitRate = 0;
    int _packetSamples = 0;
    int _reportedLossPercent = 0;

    /// The sound for the next packet, and its time stamp.
    Samples _waiting;
    uint32_t _timestamp;
    bool _waitingHasSpeech = false;
    bool _talking = false;
    size_t _samplesSinceNoise = 0;

    VoiceDetector _detector;
    DtmfSender _dtmf;
    /// The last ones sent, for RED.
    std::deque<VoicePayload> _history;
};

} // namespace qivmme::audio
