#include "rtc/media/video/front/Fronts.h"

namespace qivmme {
namespace {

class ExternalCodecFront final : public ViEExternalCodec {
public:
    explicit ExternalCodecFront(EngineState& state) : _state(state) {}

    int RegisterExternalSendCodec(int id, int, std::string_view) override { return answer(id, ViEInvalidCodec); }
    int DeRegisterExternalSendCodec(int id, int) override { return answer(id, ViENoError); }
    int RegisterExternalReceiveCodec(int id, int, std::string_view) override { return answer(id, ViEInvalidCodec); }
    int DeRegisterExternalReceiveCodec(int id, int) override { return answer(id, ViENoError); }

private:
    int answer(int id, ViEError error) {
        return _state.onChannel(id, [&](Channel&) { return error; });
    }

    EngineState& _state;
};

} // namespace

std::unique_ptr<ViEExternalCodec> makeExternalCodecFront(EngineState& state) {
    return std::make_unique<ExternalCodecFront>(state);
}

} // namespace qivmme
