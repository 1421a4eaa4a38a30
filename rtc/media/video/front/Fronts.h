#pragma once

#include "rtc/media/video/front/EngineState.h"

// The ten interfaces. Each only checks its arguments, finds the channel or capture, and passes the call on.
namespace qivmme {

std::unique_ptr<ViEBase> makeBaseFront(EngineState& state);
std::unique_ptr<ViECodec> makeCodecFront(EngineState& state);
std::unique_ptr<ViEExternalCodec> makeExternalCodecFront(EngineState& state);
std::unique_ptr<ViECapture> makeCaptureFront(EngineState& state);
std::unique_ptr<ViEEncryption> makeEncryptionFront(EngineState& state);
std::unique_ptr<ViEFile> makeFileFront(EngineState& state);
std::unique_ptr<ViEImageProcess> makeImageProcessFront(EngineState& state);
std::unique_ptr<ViENetwork> makeNetworkFront(EngineState& state);
std::unique_ptr<ViERender> makeRenderFront(EngineState& state);
std::unique_ptr<ViERTP_RTCP> makeRtpRtcpFront(EngineState& state);

} // namespace qivmme
