#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"
#include "rtc/media/audio/front/Recordings.h"

namespace qivmme::audio {
namespace {

using enum VoiceError;

class AudioProcessingFront final : public VoEAudioProcessing {
public:
    explicit AudioProcessingFront(Engine& engine) : _engine(engine) {}

    int SetEcStatus(bool on, EcMode) override {
        return withSettings([&](Settings& settings) { settings.cancelsEcho = on; });
    }

    int SetEcInitSuppMode(int mode) override {
        if (mode < 0 || mode > 2)
            return _engine.answer(InvalidArgument);
        return withSettings([&](Settings& settings) { settings.initialSuppression = mode; });
    }

    int SetDelayOffsetMs(int ms) override {
        if (ms < 0 || ms > 1000)
            return _engine.answer(InvalidArgument);
        return withSettings([&](Settings& settings) { settings.assumedDelayMs = ms; });
    }

    int GetEcDelayMetrics(int& medianMs, int& spreadMs) override {
        return _engine.withMixer([&](Mixer& mixer) {
            const std::optional<EchoCanceller::Delay> delay = mixer.processor().echoDelay();
            if (!delay)
                return NoData;
            medianMs = delay->medianMs;
            spreadMs = delay->spreadMs;
            return None;
        });
    }

    int SetNsStatus(bool on, NsLevel level) override {
        return withSettings(
            [&](Settings& settings) { return checked(settings.enhancer.setNoiseReduction(on, level)); });
    }
    int GetNsStatus(bool& on, NsLevel& level) override {
        return withSettings([&](Settings& settings) {
            on = settings.enhancer.reducesNoise;
            level = settings.enhancer.noiseLevel;
        });
    }
    int SetAgcStatus(bool on, AgcMode mode) override {
        return withSettings([&](Settings& settings) { return checked(settings.enhancer.setGainControl(on, mode)); });
    }
    int SetAgcConfig(const AgcConfig& config) override {
        return withSettings([&](Settings& settings) { return checked(settings.enhancer.setGain(config)); });
    }
    int GetAgcConfig(AgcConfig& config) override {
        return withSettings([&](Settings& settings) { config = settings.enhancer.gain; });
    }

    int SetRxNsStatus(int id, bool on, NsLevel level) override {
        return withRxSettings(
            id, [&](EnhancerSettings& settings) { return checked(settings.setNoiseReduction(on, level)); });
    }
    int SetRxAgcStatus(int id, bool on, AgcMode mode) override {
        return withRxSettings(id,
                              [&](EnhancerSettings& settings) { return checked(settings.setGainControl(on, mode)); });
    }
    int SetRxAgcConfig(int id, const AgcConfig& config) override {
        return withRxSettings(id, [&](EnhancerSettings& settings) { return checked(settings.setGain(config)); });
    }
    int GetRxAgcConfig(int id, AgcConfig& config) override {
        return withRxSettings(id, [&](EnhancerSettings& settings) { config = settings.gain; });
    }

    int SetConfStatus(int id, bool on) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) { channel.relaying().conference = on; });
    }
    int GetConfStatus(int id, bool& on) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) { on = channel.relaying().conference; });
    }

    int StartAecRecording(RecordingSink& sink) override { return replaceRecording(recordTo(sink)); }
    int StopAecRecording() override { return replaceRecording(nullptr); }

private:
    using Settings = MicrophoneProcessor::Settings;

    static VoiceError checked(bool accepted) { return unless(accepted, InvalidArgument); }

    int withSettings(auto piece) {
        return _engine.withMixer([&](Mixer& mixer) { return piece(mixer.processor().settings()); });
    }

    int withRxSettings(int id, auto piece) {
        return _engine.withChannel(id,
                                   [&](VoiceChannel& channel) { return piece(channel.receiveStream().enhancement()); });
    }

    int replaceRecording(std::unique_ptr<Tap> recording) {
        return _engine.withMixer(
            [&](Mixer& mixer) { recording = mixer.echoTaps().replaceRecording(std::move(recording)); });
    }

    Engine& _engine;
};

} // namespace

std::unique_ptr<VoEAudioProcessing> makeAudioProcessing(Engine& engine) {
    return std::make_unique<AudioProcessingFront>(engine);
}

} // namespace qivmme::audio
