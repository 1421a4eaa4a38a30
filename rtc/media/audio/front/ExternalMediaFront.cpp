#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"

namespace qivmme::audio {
namespace {

using enum VoiceError;

class ExternalMediaFront final : public VoEExternalMedia {
public:
    explicit ExternalMediaFront(Engine& engine) : _engine(engine) {}

    std::unique_ptr<SoundFeed> OpenPlayoutFeed(int id, int sampleRate) override {
        return openFeed(id, &SoundStages::output, sampleRate, true);
    }
    std::unique_ptr<SoundFeed> OpenMicrophoneFeed(int id, int sampleRate, bool mixWithMicrophone) override {
        return openFeed(id, &SoundStages::input, sampleRate, mixWithMicrophone);
    }

    std::unique_ptr<SoundTap> OpenTap(int id, TapPoint point, int sampleRate, Listener listener) override {
        if (_engine.answer(unless(Resampler::supports(sampleRate) && listener, InvalidArgument)) != 0)
            return nullptr;
        auto tap = std::make_unique<Tap>(sampleRate, [listener = std::move(listener)](SampleSpan sound) {
            listener(sound);
            return true;
        });
        const int result = _engine.withStages(id, [&](SoundStages& stages) { stages.taps(point).add(*tap); });
        return result == 0 ? std::move(tap) : nullptr;
    }

private:
    std::unique_ptr<SoundFeed> openFeed(int id, SoundStage& (SoundStages::*stage)(), int sampleRate, bool mixes) {
        if (_engine.answer(unless(Resampler::supports(sampleRate), InvalidArgument)) != 0)
            return nullptr;
        auto feed = std::make_unique<Feed>(sampleRate, mixes);
        const int result = _engine.withStages(id, [&](SoundStages& stages) { (stages.*stage)().addFeed(*feed); });
        return result == 0 ? std::move(feed) : nullptr;
    }

    Engine& _engine;
};

} // namespace

std::unique_ptr<VoEExternalMedia> makeExternalMedia(Engine& engine) {
    return std::make_unique<ExternalMediaFront>(engine);
}

} // namespace qivmme::audio
