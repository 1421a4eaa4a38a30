#include "rtc/media/video/codecs/h263/QuantiserControl.h"

#include <algorithm>
#include <cmath>

namespace qivmme::h263 {
namespace {

/// With a finer one the coefficients of sharp edges are out of range.
constexpr int Finest = 4;
constexpr int Coarsest = 31;
/// A key frame may be as long as so many others.
constexpr double KeyFrameShare = 4;
constexpr double LeastShare = 0.25;

} // namespace

QuantiserControl::QuantiserControl(int pixels, const VideoEncoder::Rates& rates)
    : _keyEffort(pixels), _effort(pixels / 4.0) {
    setRates(rates);
}

void QuantiserControl::setRates(const VideoEncoder::Rates& rates) {
    _bytesPerSecond = rates.bitrateBps / 8.0;
    _bytesPerPicture = _bytesPerSecond / std::max(rates.frameRate, 1.f);
}

int QuantiserControl::quantiserFor(bool keyFrame) const {
    if (keyFrame)
        return std::clamp(static_cast<int>(std::ceil(_keyEffort / (KeyFrameShare * _bytesPerPicture))), Finest,
                          Coarsest);
    const double share = std::max(1 - _debt / _bytesPerSecond, LeastShare);
    return std::clamp(static_cast<int>(std::ceil(_effort / (share * _bytesPerPicture))), Finest, Coarsest);
}

void QuantiserControl::onCoded(bool keyFrame, int quantiser, size_t bytes) {
    double& effort = keyFrame ? _keyEffort : _effort;
    effort = std::lerp(effort, double(bytes) * quantiser, 0.5);
    _debt = std::clamp(_debt + double(bytes) - _bytesPerPicture, -_bytesPerPicture, _bytesPerSecond);
}

} // namespace qivmme::h263
