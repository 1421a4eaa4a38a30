#include "rtc/media/video/front/Fronts.h"

namespace qivmme {
namespace {

class ImageProcessFront final : public ViEImageProcess {
public:
    explicit ImageProcessFront(EngineState& state) : _state(state) {}

    int EnableColorEnhancement(int id, bool on) override {
        return _state.onChannel(id, [&](Channel& channel) {
            const bool changed = std::exchange(channel.receiver().settings()->enhanceColors, on) != on;
            return unless(changed, on ? ViEColorEnhancementAlreadyOn : ViEColorEnhancementAlreadyOff);
        });
    }

    int RegisterCapturingRecordEffectFilter(int id, ViEEffectFilter& filter) override { return capturing(id, &filter); }
    int DeregisterCapturingRecordEffectFilter(int id) override { return capturing(id, nullptr); }
    int RegisterIncomingRecordEffectFilter(int id, ViEEffectFilter& filter) override { return incoming(id, &filter); }
    int DeregisterIncomingRecordEffectFilter(int id) override { return incoming(id, nullptr); }
    int RegisterOutgoingRecordEffectFilter(int id, ViEEffectFilter& filter) override { return outgoing(id, &filter); }
    int DeregisterOutgoingRecordEffectFilter(int id) override { return outgoing(id, nullptr); }

private:
    int capturing(int id, ViEEffectFilter* filter) {
        return _state.onSource(id, [&](PictureSource& source) { source.recordFilter.set(filter); });
    }

    int incoming(int id, ViEEffectFilter* filter) {
        return _state.onChannel(id, [&](Channel& channel) { channel.receiver().pictures().recordFilter.set(filter); });
    }

    int outgoing(int id, ViEEffectFilter* filter) {
        return _state.onChannel(id, [&](Channel& channel) { channel.encoder().pictures().recordFilter.set(filter); });
    }

    EngineState& _state;
};

} // namespace

std::unique_ptr<ViEImageProcess> makeImageProcessFront(EngineState& state) {
    return std::make_unique<ImageProcessFront>(state);
}

} // namespace qivmme
