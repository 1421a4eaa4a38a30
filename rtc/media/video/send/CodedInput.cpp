#include "rtc/media/video/send/CodedInput.h"

#include "rtc/media/video/h264/NalUnit.h"

#include <utility>

namespace qivmme {
namespace {

constexpr size_t MaxUnits = 256;

} // namespace

std::optional<EncodedFrame> CodedInput::add(rtc::ByteSpan unit, const MdlVideoCaptureEncoder& description,
                                            uint32_t levels, int64_t nowMs) {
    for (const rtc::ByteSpan bare : h264::splitUnits(unit))
        if (_frame.units.size() < MaxUnits)
            _frame.units.emplace_back(bare.begin(), bare.end());
    if (!_captureMs)
        _captureMs = _lastCaptureMs = std::max(nowMs, _lastCaptureMs + 1);
    if (!(description.flags & MdlVideoCaptureEncoder::LastOfRecord))
        return {};

    EncodedFrame frame = std::exchange(_frame, {});
    frame.captureMs = *_captureMs;
    if (description.flags & MdlVideoCaptureEncoder::EndOfFrame)
        _captureMs.reset();
    LayerInfo& layer = frame.layer = LayerInfo::fromWord(description.infoWord());
    layer.temporalLevel = layer.switchingPoint ? BaseLevel : std::max(layer.temporalLevel, BaseLevel);
    const SendLevels wanted(levels, layer.highestSpatialLayer + 1);
    layer.highestSpatialLayer = wanted.highestLayer();
    LevelGate& gate = _gates[static_cast<size_t>(layer.spatialLayer)];
    if (!gate.admits(layer.temporalLevel, wanted.of(layer.spatialLayer)) || frame.units.empty())
        return {};
    return frame;
}

} // namespace qivmme
