#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"

namespace qivmme::audio {
namespace {

using enum VoiceError;

class VideoSyncFront final : public VoEVideoSync {
public:
    explicit VideoSyncFront(Engine& engine) : _engine(engine) {}

    int GetPlayoutPosition(int id, PlayoutPosition& position) override {
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            return give(channel.playoutPosition(_engine.speakerDelayMs()), position);
        });
    }

    int SetMinimumPlayoutDelay(int id, int delayMs) override {
        if (delayMs < 0 || delayMs > JitterBuffer::MaxDelayMs)
            return _engine.answer(InvalidArgument);
        return _engine.withChannel(id, [&](VoiceChannel& channel) { channel.setSyncDelayMs(delayMs); });
    }

private:
    Engine& _engine;
};

} // namespace

std::unique_ptr<VoEVideoSync> makeVideoSync(Engine& engine) {
    return std::make_unique<VideoSyncFront>(engine);
}

} // namespace qivmme::audio
