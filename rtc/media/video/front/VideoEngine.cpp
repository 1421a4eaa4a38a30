#include "rtc/media/video/front/Fronts.h"

namespace qivmme {
namespace {

class Engine final : public VideoEngine {
public:
    ~Engine() override {
        _file.reset();
        while (!_state.captures.empty())
            _capture->ReleaseCaptureDevice(_state.captures.begin()->first);
        for (const auto all = *_state.channels.lock(); const auto& [id, channel] : all)
            _base->DeleteChannel(id);
    }

    ViEBase& base() override { return *_base; }
    ViECodec& codec() override { return *_codec; }
    ViEExternalCodec& externalCodec() override { return *_externalCodec; }
    ViECapture& capture() override { return *_capture; }
    ViEEncryption& encryption() override { return *_encryption; }
    ViEFile& file() override { return *_file; }
    ViEImageProcess& imageProcess() override { return *_imageProcess; }
    ViENetwork& network() override { return *_network; }
    ViERender& render() override { return *_render; }
    ViERTP_RTCP& rtpRtcp() override { return *_rtpRtcp; }

private:
    EngineState _state;
    std::unique_ptr<ViEBase> _base = makeBaseFront(_state);
    std::unique_ptr<ViECodec> _codec = makeCodecFront(_state);
    std::unique_ptr<ViEExternalCodec> _externalCodec = makeExternalCodecFront(_state);
    std::unique_ptr<ViECapture> _capture = makeCaptureFront(_state);
    std::unique_ptr<ViEEncryption> _encryption = makeEncryptionFront(_state);
    std::unique_ptr<ViEFile> _file = makeFileFront(_state);
    std::unique_ptr<ViEImageProcess> _imageProcess = makeImageProcessFront(_state);
    std::unique_ptr<ViENetwork> _network = makeNetworkFront(_state);
    std::unique_ptr<ViERender> _render = makeRenderFront(_state);
    std::unique_ptr<ViERTP_RTCP> _rtpRtcp = makeRtpRtcpFront(_state);
};

} // namespace

std::unique_ptr<VideoEngine> VideoEngine::Create() {
    return std::make_unique<Engine>();
}

} // namespace qivmme
