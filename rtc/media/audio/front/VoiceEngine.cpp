#include "rtc/media/audio/engine/Engine.h"
#include "rtc/media/audio/front/Fronts.h"
#include "rtc/media/audio/front/SimulatedVoiceEngine.h"

namespace qivmme {
namespace {

class AssembledEngine final : public audio::SimulatedVoiceEngine {
public:
    explicit AssembledEngine(audio::Engine::Clock clock) : _engine(clock) {}
    /// A callback may still be using an interface.
    ~AssembledEngine() override { _engine.terminate(); }

    void tick() override { _engine.tick(); }

    VoEBase& base() override { return *_base; }
    VoENetwork& network() override { return *_network; }
    VoECodec& codec() override { return *_codec; }
    VoERTP_RTCP& rtpRtcp() override { return *_rtpRtcp; }
    VoEVolumeControl& volumeControl() override { return *_volumeControl; }
    VoEAudioProcessing& audioProcessing() override { return *_audioProcessing; }
    VoEFile& file() override { return *_file; }
    VoEHardware& hardware() override { return *_hardware; }
    VoEDtmf& dtmf() override { return *_dtmf; }
    VoEEncryption& encryption() override { return *_encryption; }
    VoEVideoSync& videoSync() override { return *_videoSync; }
    VoEExternalMedia& externalMedia() override { return *_externalMedia; }
    VoENetEqStats& netEqStats() override { return *_netEqStats; }

private:
    audio::Engine _engine;
    const std::unique_ptr<VoEBase> _base = makeBase(_engine);
    const std::unique_ptr<VoENetwork> _network = makeNetwork(_engine);
    const std::unique_ptr<VoECodec> _codec = makeCodec(_engine);
    const std::unique_ptr<VoERTP_RTCP> _rtpRtcp = makeRtpRtcp(_engine);
    const std::unique_ptr<VoEVolumeControl> _volumeControl = makeVolumeControl(_engine);
    const std::unique_ptr<VoEAudioProcessing> _audioProcessing = makeAudioProcessing(_engine);
    const std::unique_ptr<VoEFile> _file = makeFile(_engine);
    const std::unique_ptr<VoEHardware> _hardware = makeHardware(_engine);
    const std::unique_ptr<VoEDtmf> _dtmf = makeDtmf(_engine);
    const std::unique_ptr<VoEEncryption> _encryption = makeEncryption(_engine);
    const std::unique_ptr<VoEVideoSync> _videoSync = makeVideoSync(_engine);
    const std::unique_ptr<VoEExternalMedia> _externalMedia = makeExternalMedia(_engine);
    const std::unique_ptr<VoENetEqStats> _netEqStats = makeNetEqStats(_engine);
};

} // namespace

std::unique_ptr<VoiceEngine> VoiceEngine::Create() {
    return std::make_unique<AssembledEngine>(audio::Engine::Clock::Own);
}

std::unique_ptr<audio::SimulatedVoiceEngine> audio::SimulatedVoiceEngine::Create() {
    return std::make_unique<AssembledEngine>(Engine::Clock::Caller);
}

} // namespace qivmme
