#include "rtc/media/video/send/CodedInput.h"

#include "rtc/media/video/codecs/h264/NalUnit.h"

namespace qivmme {
namespace {

constexpr size_t MaxUnits = 256;

} // namespace

std::vector<EncodedFrame> CodedInput::add(rtc::ByteSpan unit, const MdlVideoCaptureEncoder& description,
                                          uint32_t levels, int64_t nowMs) {
    LayerInfo info = LayerInfo::fromWord(description.infoWord());
    _layerCount = std::max(_layerCount, info.highestSpatialLayer + 1);
    EncodedFrame& gathered = _picture[static_cast<size_t>(info.spatialLayer)];
    info.switchingPoint |= gathered.isKeyFrame();
    info.temporalLevel = info.switchingPoint ? BaseLevel : std::max(info.temporalLevel, BaseLevel);
    gathered.layer = info;
    for (const rtc::ByteSpan bare : h264::splitUnits(unit))
        if (gathered.units.size() < MaxUnits)
            gathered.units.emplace_back(bare.begin(), bare.end());
    if (!description.endsPicture())
        return {};

    const SendLevels wanted(levels, _layerCount);
    const int highest = wanted.highestLayer();
    // Whoever was given the highest layer now gets this one, and needs a key frame to begin it with.
    if (highest < std::exchange(_highestLayer, highest) && highest >= 0)
        _layers[static_cast<size_t>(highest)] = {};
    _lastCaptureMs = std::max(nowMs, _lastCaptureMs + 1);

    std::vector<EncodedFrame> frames;
    for (size_t index = 0; index < MaxSpatialLayers; ++index) {
        EncodedFrame frame = std::exchange(_picture[index], {});
        frame.layer.highestSpatialLayer = highest;
        frame.captureMs = _lastCaptureMs;
        if (admits(_layers[index], frame, wanted.of(static_cast<int>(index))))
            frames.push_back(std::move(frame));
    }
    return frames;
}

/// `frame` has no units when the picture leaves this layer out.
bool CodedInput::admits(Layer& layer, const EncodedFrame& frame, int wantedLevel) {
    if (wantedLevel == 0) {
        layer = {};
    } else if (frame.isKeyFrame()) {
        layer.state = State::Running;
    } else if (layer.state == State::Off) {
        layer.state = State::AwaitingKeyFrame;
        _keyFrameWanted = true;
    }
    return layer.state == State::Running && !frame.units.empty() &&
           layer.gate.admits(frame.layer.temporalLevel, wantedLevel);
}

} // namespace qivmme
