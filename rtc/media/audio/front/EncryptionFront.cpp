#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"

namespace qivmme::audio {
namespace {

class EncryptionFront final : public VoEEncryption {
public:
    explicit EncryptionFront(Engine& engine) : _engine(engine) {}

    int RegisterExternalEncryption(int id, Encryption& encryption) override {
        return _engine.withLink(id, [&](ChannelLink& link) { link.port().setEncryption(&encryption); });
    }
    int DeRegisterExternalEncryption(int id) override {
        return _engine.withLink(id, [](ChannelLink& link) { link.port().setEncryption(nullptr); });
    }

private:
    Engine& _engine;
};

} // namespace

std::unique_ptr<VoEEncryption> makeEncryption(Engine& engine) {
    return std::make_unique<EncryptionFront>(engine);
}

} // namespace qivmme::audio
