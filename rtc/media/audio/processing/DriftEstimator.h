#pragma once

#include "rtc/media/sound/Fft.h"

#include <deque>
#include <optional>

namespace qivmme::audio {

/// Measures how much faster the speaker's clock runs than the microphone's, from the way the echo slides against the
/// reference. It compares each block's echo path with the path as it was, which shows a shift of a small fraction of a
/// sample whatever the room does to the sound, and fits a line through the shifts.
class DriftEstimator {
public:
    static constexpr size_t BlockLength = 4096;

    /// Two blocks that are aligned within a few milliseconds. `position` is the microphone's at their middle, and `lag`
    /// the one with which the reference was read there.
    void look(std::vector<float> reference, std::vector<float> microphone, int64_t position, double lag);
    /// For an echo path that has changed. The drift stays until there is a new one.
    void restart();

    /// What the lag grows by with each sample.
    double drift() const { return _drift; }

private:
    struct Point {
        int64_t position;
        double lag;
    };

    std::optional<double> shiftOf(const Spectrum& path) const;
    void fitLine();

    Fft _fft{BlockLength};
    /// The phases of the echo path, averaged, with each block's shift taken out.
    Spectrum _path;
    double _shift = 0;
    int _failures = 0;
    std::deque<Point> _points;
    double _drift = 0;
};

} // namespace qivmme::audio
