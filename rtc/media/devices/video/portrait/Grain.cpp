#include "rtc/media/devices/video/portrait/Grain.h"

#include <algorithm>

namespace qivmme {
namespace {

/// In steps of luma. With it the drawn portrait fares on a narrow link as the films of two webcams did.
constexpr float Deviation = 2.6F;
/// What limited range leaves free at both ends.
constexpr float Most = 15;

} // namespace

Grain::Grain(int width, int height) : _noise(2 * static_cast<size_t>(width) * static_cast<size_t>(height)) {
    std::normal_distribution<float> noise(0, Deviation);
    std::ranges::generate(_noise,
                          [&] { return static_cast<int8_t>(std::lrint(std::clamp(noise(_random), -Most, Most))); });
}

void Grain::addTo(I420Frame& frame) {
    const std::span<uint8_t> luma(frame.edit().y, _noise.size() / 2);
    const auto start = _noise.begin() + static_cast<std::ptrdiff_t>(_random() % luma.size());
    std::transform(luma.begin(), luma.end(), start, luma.begin(),
                   [](uint8_t pixel, int8_t noise) { return static_cast<uint8_t>(pixel + noise); });
}

} // namespace qivmme
