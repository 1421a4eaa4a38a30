#pragma once

#include "rtc/media/video/picture/PictureSource.h"
#include "rtc/media/video/send/LayeredEncoder.h"
#include "rtc/media/video/send/RateControl.h"

#include <utility>

namespace qivmme {

/// The settings of a channel's encoder, and what they make of each picture: whether it is dropped, which way up it is
/// sent, and into which layers at what rates. It touches no pixels, has no lock, and takes the link's.
class EncodeStage {
public:
    /// What is to be done with one picture.
    struct Job {
        bool brightness = false;
        bool contrast = false;
        /// The peer can't be told the rotation.
        bool turnPixels = false;
        bool keyFrame = false;
        LayeredEncoder::Settings encoding{};
    };

    EncodeStage(int channel, VideoLink& link) : _channel(channel), _link(link), _rate(channel, link) {}

    /// The codec is valid.
    void setCodec(const VideoCodec& codec, bool newChoice);
    const std::optional<VideoCodec>& codec() const { return _codec; }
    RateControl& rate() { return _rate; }

    void requestKeyFrame() { _keyFrameWanted = true; }
    /// Makes a key frame for a peer that asks for one, or that has lost something and never asks.
    void onFeedback(const rtp::Feedback& feedback, int64_t nowMs);
    bool takeKeyFrameRequest() { return std::exchange(_keyFrameWanted, false); }
    void setLevels(uint32_t levels) { _levels = levels; }
    uint32_t levels() const { return _levels; }
    void EnhanceBrightness(bool on) { _brightnessOn = on; }
    void EnhanceContrast(bool on) { _contrastOn = on; }
    void EnableAdaptiveAspect(bool on, float aspect);
    void SetApplicationData(rtp::ApplicationItem item, uint8_t repeatCount, bool sent);

    /// None when the picture is dropped. `hasRtp` is false for a channel that hands out bare units.
    std::optional<Job> plan(const Picture& picture, bool hasRtp);

private:
    bool passesApplicationData(const Picture& picture);
    void signalRotation(const I420Frame& frame);
    void adaptToSource(int width, int height);

    const int _channel;
    VideoLink& _link;
    RateControl _rate;
    std::optional<VideoCodec> _codec;
    /// The codec's layers, fitted to the source where that is asked for.
    LayerPlan _layers;
    uint32_t _levels = AllSendLevels;
    bool _keyFrameWanted = false;
    bool _peerAsksForKeyFrames = false;
    std::optional<int64_t> _unaskedKeyFrameMs;
    bool _brightnessOn = false;
    bool _contrastOn = false;
    std::optional<float> _adaptiveAspect;
    std::optional<EncodeSize> _sourceSize;
    std::optional<int64_t> _lastCaptureMs;
    rtp::Orientation _orientation;

    /// Waits for the first picture of a new clipping.
    std::optional<rtp::ApplicationItem> _applicationItem;
    uint8_t _applicationRepeats = 0;
};

} // namespace qivmme
