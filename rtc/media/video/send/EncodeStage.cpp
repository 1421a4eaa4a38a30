#include "rtc/media/video/send/EncodeStage.h"

#include "rtc/media/api/Trace.h"
#include "rtc/media/video/codecs/Codecs.h"

namespace qivmme {
namespace {

constexpr int64_t UnaskedKeyFrameIntervalMs = 2000;

bool carriesOrientation(const rtp::ExtensionMap& map) {
    return map.has(rtp::ExtensionType::Orientation) || map.has(rtp::ExtensionType::SecondOrientation);
}

} // namespace

void EncodeStage::setCodec(const VideoCodec& codec, bool newChoice) {
    const bool startsAnew = newChoice || !_codec;
    _codec = codec;
    _peerAsksForKeyFrames &= !newChoice;
    _layers = configuredLayers(codec);
    _sourceSize.reset();
    _link.rtp()->sender.setCodec(codec);
    if (startsAnew)
        _rate.setCodec(codec, _layers);
    else
        _rate.updateCodec(codec, _layers);
    _keyFrameWanted |= startsAnew;
}

void EncodeStage::onFeedback(const rtp::Feedback& feedback, int64_t nowMs) {
    const bool asked = feedback.pictureLoss || feedback.fullIntraRequest;
    _peerAsksForKeyFrames |= asked;
    _keyFrameWanted |= asked;
    // Layered video is only understood by peers that ask, and goes on without most of its frames.
    if (!feedback.lossStays || _peerAsksForKeyFrames || !_codec || codingOf(_codec->type)->isLayered() ||
        (_unaskedKeyFrameMs && nowMs - *_unaskedKeyFrameMs < UnaskedKeyFrameIntervalMs))
        return;
    _unaskedKeyFrameMs = nowMs;
    _keyFrameWanted = true;
}

void EncodeStage::EnableAdaptiveAspect(bool on, float aspect) {
    if (on == _adaptiveAspect.has_value() && (!on || std::abs(aspect - *_adaptiveAspect) < 0.01f))
        return;
    _adaptiveAspect = on ? std::optional(aspect) : std::nullopt;
    _sourceSize.reset();
}

void EncodeStage::SetApplicationData(rtp::ApplicationItem item, uint8_t repeatCount, bool sent) {
    _applicationItem = sent ? std::nullopt : std::optional(std::move(item));
    _applicationRepeats = repeatCount;
}

std::optional<EncodeStage::Job> EncodeStage::plan(const Picture& picture, bool hasRtp) {
    const I420Frame& frame = picture.frame;
    const uint32_t timestamp = videoTimestamp(frame.captureTimeMs);
    Trace::add(TraceStream, TraceModule::Video, _channel, "%s: %u", "DeliverFrame0", timestamp);
    if (std::exchange(_lastCaptureMs, frame.captureTimeMs) == frame.captureTimeMs) {
        Trace::add(TraceWarning, TraceModule::Video, _channel, "%s drop duplicated frame: %u", "DeliverFrame0",
                   timestamp);
        return {};
    }
    if (!_codec || !passesApplicationData(picture))
        return {};

    Job job{_brightnessOn, _contrastOn};
    job.turnPixels = !hasRtp || !carriesOrientation(_link.rtp()->session.sender().extensions().map());
    if (!job.turnPixels)
        signalRotation(frame);
    if (job.turnPixels && frame.rotation % 180 != 0)
        adaptToSource(frame.height(), frame.width());
    else
        adaptToSource(frame.width(), frame.height());

    _rate.optimizer().OnIncomingFrame();
    if (!_keyFrameWanted && _rate.optimizer().ShouldDropFrame())
        return {};
    const Coding* const coding = codingOf(_codec->type);
    job.keyFrame = takeKeyFrameRequest();
    job.encoding = {
        .coding = coding,
        .layers = adaptedTo(_layers, *_codec, _rate.target()),
        .temporalLayers = coding->isLayered() ? std::max(_codec->svc.temporalLayers, 1) : 1,
        .maxUnitLength = coding->maxUnitLength(*_codec, _link.rtp()->sender.maxPayload()),
        .levels = _levels,
    };
    return job;
}

/// The picture that releases the item is dropped, so that the item goes out with the first one the peer sees.
bool EncodeStage::passesApplicationData(const Picture& picture) {
    if (!_applicationItem || !picture.announcesClipping)
        return true;
    const rtp::ApplicationItem item = *std::exchange(_applicationItem, std::nullopt);
    _link.rtp()->session.sender().extensions().SetRTPApplicationSpecificData(item.subtype, item.data,
                                                                             _applicationRepeats, true);
    Trace::add(TraceStream, TraceModule::Video, _channel, "%s: Dropping frame %llu after a key fame", "DeliverFrame0",
               static_cast<unsigned long long>(picture.frame.captureTimeMs));
    return false;
}

void EncodeStage::signalRotation(const I420Frame& frame) {
    const rtp::Orientation orientation{static_cast<uint8_t>(frame.rotation / 90), frame.backCamera};
    if (std::exchange(_orientation, orientation) == orientation)
        return;
    _link.rtp()->session.sender().extensions().SetEncodeRotateAngle(orientation);
    _keyFrameWanted = true;
}

void EncodeStage::adaptToSource(int width, int height) {
    const EncodeSize size{static_cast<uint16_t>(width & ~7), static_cast<uint16_t>(height & ~7)};
    if (std::exchange(_sourceSize, size) == size)
        return;
    _rate.optimizer().SetCaptureSize(size);
    LayerPlan layers = configuredLayers(*_codec);
    if (_adaptiveAspect)
        layers = fittedToSource(std::move(layers), width, height, *_adaptiveAspect);
    if (layers == _layers)
        return;
    _layers = std::move(layers);
    Trace::add(TraceStateInfo, TraceModule::Video, _channel, "adaptiveAspect: %d x %d", _layers.back().width,
               _layers.back().height);
    _rate.updateCodec(*_codec, _layers);
}

} // namespace qivmme
