#include "rtc/media/video/front/Fronts.h"

namespace qivmme {
namespace {

class EncryptionFront final : public ViEEncryption {
public:
    explicit EncryptionFront(EngineState& state) : _state(state) {}

    int RegisterExternalEncryption(int id, Encryption& encryption) override {
        return _state.onChannel(id, [&](Channel& channel) { channel.link().setEncryption(&encryption); });
    }

    int DeregisterExternalEncryption(int id) override {
        return _state.onChannel(id, [](Channel& channel) { channel.link().setEncryption(nullptr); });
    }

private:
    EngineState& _state;
};

} // namespace

std::unique_ptr<ViEEncryption> makeEncryptionFront(EngineState& state) {
    return std::make_unique<EncryptionFront>(state);
}

} // namespace qivmme
