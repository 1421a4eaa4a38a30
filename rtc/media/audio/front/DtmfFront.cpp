#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"

namespace qivmme::audio {
namespace {

using enum VoiceError;

class DtmfFront final : public VoEDtmf {
public:
    explicit DtmfFront(Engine& engine) : _engine(engine) {}

    int SetSendTelephoneEventPayloadType(int id, uint8_t payloadType) override {
        if (!rtp::isPayloadType(payloadType))
            return _engine.answer(InvalidArgument);
        return _engine.withChannel(
            id, [&](VoiceChannel& channel) { channel.sendStream().dtmf().setPayloadType(payloadType); });
    }

    int SendTelephoneEvent(int id, int event, bool outOfBand, int lengthMs, int attenuationDb) override {
        const int events = outOfBand ? 256 : DtmfTone::Keys;
        if (event < 0 || event >= events || lengthMs < 40 || lengthMs > 60'000 || !isAttenuation(attenuationDb))
            return _engine.answer(InvalidArgument);
        return _engine.withChannel(id, [&](VoiceChannel& channel) {
            SendStream& stream = channel.sendStream();
            // Bare frames have no payload type by which an event could be told.
            const bool possible = channel.sending() && (!outOfBand || stream.codec().format.empty());
            return unless(possible && stream.dtmf().add({uint8_t(event), outOfBand, lengthMs, uint8_t(attenuationDb)}),
                          InvalidState);
        });
    }

    int StartPlayingDtmfTone(int key, int attenuationDb) override {
        if (key < 0 || key >= DtmfTone::Keys || !isAttenuation(attenuationDb))
            return _engine.answer(InvalidArgument);
        return _engine.withMixer([&](Mixer& mixer) { mixer.playTone(DtmfTone(key, attenuationDb)); });
    }
    int StopPlayingDtmfTone() override {
        return _engine.withMixer([](Mixer& mixer) { mixer.playTone({}); });
    }

private:
    static bool isAttenuation(int decibels) { return decibels >= 0 && decibels <= DtmfTone::MaxAttenuationDb; }

    Engine& _engine;
};

} // namespace

std::unique_ptr<VoEDtmf> makeDtmf(Engine& engine) {
    return std::make_unique<DtmfFront>(engine);
}

} // namespace qivmme::audio
