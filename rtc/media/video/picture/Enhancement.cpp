#include "rtc/media/video/picture/Enhancement.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace qivmme {
namespace {

using Table = std::array<uint8_t, 256>;
using Histogram = std::array<size_t, 256>;

constexpr double DarkGamma = 5.0;
constexpr double BrightGamma = 0.45;
constexpr int MaxTableUses = 30;

rtc::ByteSpan lumaOf(const I420Frame& frame) {
    return {frame.y(), frame.u()};
}

double lumaSum(const I420Frame& frame) {
    return static_cast<double>(std::accumulate(frame.y(), frame.u(), uint64_t{0}));
}

uint8_t clamped(double value) {
    return static_cast<uint8_t>(std::clamp(value, 0.0, 255.0));
}

void mapLuma(I420Frame& frame, const Table& table) {
    const I420Frame::Planes planes = frame.edit();
    std::transform(planes.y, planes.u, planes.y, [&](uint8_t value) { return table[value]; });
}

void amplifyChroma(I420Frame& frame, double gain) {
    Table table;
    for (int i = 0; i < 256; ++i)
        table[i] = clamped(128.5 + gain * (i - 128));
    const I420Frame::Planes planes = frame.edit();
    std::transform(planes.u, planes.y + frame.bytes().size(), planes.u, [&](uint8_t value) { return table[value]; });
}

double gammaFor(double luma) {
    if (luma <= 30)
        return DarkGamma;
    if (luma < 90)
        return luma * luma / 900 - 0.2 * luma + 10;
    return luma < 200 ? 1 - 0.55 * (luma - 160) / 40 : BrightGamma;
}

/// The first bin at which more than a thousandth of the pixels have been passed.
int lowCut(const Histogram& histogram, double pixels, int mean) {
    int bin = 0;
    for (size_t passed = histogram[0]; bin < std::min(50, mean) && double(passed) <= 0.001 * pixels;)
        passed += histogram[++bin];
    return bin;
}

/// How many bins at the top hold no more than a hundredth of the pixels.
int highCut(const Histogram& histogram, double pixels, int mean) {
    int bin = 255;
    for (size_t passed = histogram[255]; bin > std::max(201, mean) && double(passed) <= 0.01 * pixels;)
        passed += histogram[--bin];
    return 255 - bin;
}

} // namespace

void BrightnessEnhancer::apply(I420Frame& frame) {
    const auto pixels = static_cast<double>(lumaOf(frame).size());
    const double mean = (1 + lumaSum(frame)) / pixels;
    _smoothedLuma = 0.7 * mean + 0.3 * (_started ? _smoothedLuma : mean);
    _started = true;
    if (_smoothedLuma >= 90 && _smoothedLuma <= 160)
        return;

    if (std::abs(_tableLuma - mean) < 5 && _tableUses++ < MaxTableUses) {
        _smoothedLuma = mean;
    } else {
        const double gamma = gammaFor(_smoothedLuma);
        for (int i = 0; i < 256; ++i)
            _gammaTable[i] = clamped(255 * std::pow(i / 255.0, 1 / gamma));
        _tableUses = 0;
        _tableLuma = mean;
    }
    mapLuma(frame, _gammaTable);

    // A brightened picture would look pale with the colours it had.
    if (const double ratio = lumaSum(frame) / pixels / mean; ratio >= 1)
        amplifyChroma(frame, std::min(1 + (ratio - 1) / 2, 2.0));
}

void enhanceContrast(I420Frame& frame) {
    Histogram histogram{};
    for (const uint8_t value : lumaOf(frame))
        ++histogram[value];
    const auto pixels = static_cast<double>(lumaOf(frame).size());
    const double mean = lumaSum(frame) / pixels;
    const int low = lowCut(histogram, pixels, static_cast<int>(mean));
    const int high = highCut(histogram, pixels, static_cast<int>(mean));
    const auto stretched = [&](int value, int cut) { return clamped(mean + (value - mean) * 255 / (255 - cut) + 0.5); };

    Table table{};
    int bin = std::max(low - 4, 0);
    for (; bin < mean && bin <= 254; ++bin)
        table[bin] = stretched(bin, low);
    table[bin] = static_cast<uint8_t>(bin);
    while (++bin <= 255)
        table[bin] = bin <= 260 - high ? stretched(bin, high) : 255;
    mapLuma(frame, table);
}

void enhanceColor(I420Frame& frame) {
    amplifyChroma(frame, 1.2);
}

} // namespace qivmme
