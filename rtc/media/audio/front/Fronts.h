#pragma once

#include "rtc/media/api/VoiceEngine.h"

namespace qivmme::audio {

class Engine;

// The 13 interfaces. Each checks its arguments and passes the call on to the engine, which outlives it.
std::unique_ptr<VoEBase> makeBase(Engine& engine);
std::unique_ptr<VoENetwork> makeNetwork(Engine& engine);
std::unique_ptr<VoECodec> makeCodec(Engine& engine);
std::unique_ptr<VoERTP_RTCP> makeRtpRtcp(Engine& engine);
std::unique_ptr<VoEVolumeControl> makeVolumeControl(Engine& engine);
std::unique_ptr<VoEAudioProcessing> makeAudioProcessing(Engine& engine);
std::unique_ptr<VoEFile> makeFile(Engine& engine);
std::unique_ptr<VoEHardware> makeHardware(Engine& engine);
std::unique_ptr<VoEDtmf> makeDtmf(Engine& engine);
std::unique_ptr<VoEEncryption> makeEncryption(Engine& engine);
std::unique_ptr<VoEVideoSync> makeVideoSync(Engine& engine);
std::unique_ptr<VoEExternalMedia> makeExternalMedia(Engine& engine);
std::unique_ptr<VoENetEqStats> makeNetEqStats(Engine& engine);

constexpr bool isVolumeScale(float scale) {
    return scale >= 0 && scale <= 10;
}

} // namespace qivmme::audio
