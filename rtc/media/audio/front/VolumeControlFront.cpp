#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"

namespace qivmme::audio {
namespace {

using enum VoiceError;

class VolumeControlFront final : public VoEVolumeControl {
public:
    explicit VolumeControlFront(Engine& engine) : _engine(engine) {}

    int SetInputMute(int id, bool mute) override {
        return _engine.withStages(id, [&](SoundStages& stages) { stages.input().setMuted(mute); });
    }
    int SetOutputMute(int id, bool mute) override {
        return _engine.withStages(id, [&](SoundStages& stages) { stages.output().setMuted(mute); });
    }
    int GetOutputMute(int id, bool& mute) override {
        return _engine.withStages(id, [&](SoundStages& stages) { mute = stages.output().muted(); });
    }
    int GetSystemInputMute(bool&) override { return _engine.answer(NotSupported); }
    int GetSystemOutputMute(bool&) override { return _engine.answer(NotSupported); }

    int GetSpeechOutputLevelFullRange(int id, unsigned& level) override {
        return _engine.withStages(id, [&](SoundStages& stages) { level = unsigned(stages.output().level()); });
    }
    int GetSpeechInputLevelFullRange(unsigned& level) override {
        return _engine.withStages(AllChannels, [&](SoundStages& stages) { level = unsigned(stages.input().level()); });
    }

    int SetChannelOutputVolumeScaling(int id, float scale) override {
        return _engine.withStages(id, [&](SoundStages& stages) { return setVolume(stages.output(), scale); });
    }
    int GetChannelOutputVolumeScaling(int id, float& scale) override {
        return _engine.withStages(id, [&](SoundStages& stages) { scale = stages.output().volume(); });
    }
    int SetChannelInputVolumeScaling(int id, float scale) override {
        return _engine.withStages(id, [&](SoundStages& stages) { return setVolume(stages.input(), scale); });
    }
    int GetChannelInputVolumeScaling(int id, float& scale) override {
        return _engine.withStages(id, [&](SoundStages& stages) { scale = stages.input().volume(); });
    }

    int SetSpeakerVolume(unsigned volume) override {
        if (volume > Mixer::FullVolume)
            return _engine.answer(InvalidArgument);
        return _engine.withMixer([&](Mixer& mixer) { mixer.setSpeakerVolume(volume); });
    }
    int GetSpeakerVolume(unsigned& volume) override {
        return _engine.withMixer([&](Mixer& mixer) { volume = mixer.speakerVolume(); });
    }
    int MaxSpeakerVolume(unsigned& volume) override {
        volume = Mixer::FullVolume;
        return 0;
    }
    /// Nothing turns the microphone itself down.
    int GetMicVolume(unsigned& volume) override { return MaxSpeakerVolume(volume); }

private:
    static VoiceError setVolume(SoundStage& stage, float scale) {
        if (!isVolumeScale(scale))
            return InvalidArgument;
        stage.setVolume(scale);
        return None;
    }

    Engine& _engine;
};

} // namespace

std::unique_ptr<VoEVolumeControl> makeVolumeControl(Engine& engine) {
    return std::make_unique<VolumeControlFront>(engine);
}

} // namespace qivmme::audio
