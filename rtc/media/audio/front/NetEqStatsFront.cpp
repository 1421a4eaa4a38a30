#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"

namespace qivmme::audio {
namespace {

class NetEqStatsFront final : public VoENetEqStats {
public:
    explicit NetEqStatsFront(Engine& engine) : _engine(engine) {}

    int GetJitterStatistics(int id, JitterStatistics& statistics) override {
        return _engine.withChannel(
            id, [&](VoiceChannel& channel) { statistics = channel.receiveStream().buffer().statistics(); });
    }

private:
    Engine& _engine;
};

} // namespace

std::unique_ptr<VoENetEqStats> makeNetEqStats(Engine& engine) {
    return std::make_unique<NetEqStatsFront>(engine);
}

} // namespace qivmme::audio
