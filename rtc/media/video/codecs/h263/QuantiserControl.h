#pragma once

#include "rtc/media/video/codecs/VideoEncoder.h"

namespace qivmme::h263 {

/// Chooses each picture's quantiser so that the stream keeps its bit rate. A picture's length is about inverse to its
/// quantiser; by what factor is known from the last ones of its kind.
class QuantiserControl {
public:
    QuantiserControl(int pixels, const VideoEncoder::Rates& rates);

    void setRates(const VideoEncoder::Rates& rates);
    int quantiserFor(bool keyFrame) const;
    void onCoded(bool keyFrame, int quantiser, size_t bytes);

private:
    double _bytesPerSecond = 0;
    double _bytesPerPicture = 0;
    /// What has been sent beyond the rate, and is to be saved within a second.
    double _debt = 0;
    /// Length times quantiser, of a key frame and of another.
    double _keyEffort;
    double _effort;
};

} // namespace qivmme::h263
