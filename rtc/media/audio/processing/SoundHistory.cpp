#include "rtc/media/audio/processing/SoundHistory.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace qivmme::audio {
namespace {

constexpr int Taps = 32;
constexpr int Phases = 512;
using Kernel = std::array<float, Taps>;

/// A windowed sinc for each fraction of a sample. Its tap Taps / 2 - 1 is the sample before the position.
const std::vector<Kernel>& kernels() {
    static const std::vector<Kernel>& table = *[] {
        auto* made = new std::vector<Kernel>(Phases + 1);
        for (int phase = 0; phase <= Phases; ++phase) {
            for (int tap = 0; tap < Taps; ++tap) {
                const int fromCentre = tap - (Taps / 2 - 1);
                const double x = std::numbers::pi * (fromCentre - double(phase) / Phases);
                (*made)[phase][tap] = x == 0 ? 1 : float(std::sin(x) / x * std::pow(std::cos(x / Taps), 2));
            }
        }
        return made;
    }();
    return table;
}

} // namespace

void SoundHistory::add(const Frame& frame) {
    for (const int16_t sample : frame)
        _samples[_end++ % Length] = sample;
}

std::vector<float> SoundHistory::range(int64_t begin, size_t count) const {
    std::vector<float> sound(count);
    const int64_t last = std::min(begin + std::ssize(sound), _end);
    for (int64_t position = std::max({begin, _end - Length, int64_t{0}}); position < last; ++position)
        sound[position - begin] = _samples[position % Length];
    return sound;
}

float SoundHistory::energy(int64_t begin, size_t count) const {
    const std::vector<float> sound = range(begin, count);
    return std::inner_product(sound.begin(), sound.end(), sound.begin(), 0.f);
}

Frame SoundHistory::interpolate(double begin, double step) const {
    const double first = std::floor(begin);
    const std::vector<float> sound =
        range(static_cast<int64_t>(first) - (Taps / 2 - 1), static_cast<size_t>(FrameSamples * step) + Taps + 2);
    Frame frame;
    for (int i = 0; i < FrameSamples; ++i) {
        const double position = begin - first + i * step;
        const auto whole = static_cast<int>(position);
        const Kernel& kernel = kernels()[std::lrint((position - whole) * Phases)];
        frame[i] = toSample(std::inner_product(kernel.begin(), kernel.end(), sound.begin() + whole, 0.f));
    }
    return frame;
}

bool isAudible(const std::vector<float>& sound) {
    constexpr float LeastRms = 15;
    return std::inner_product(sound.begin(), sound.end(), sound.begin(), 0.f) > LeastRms * LeastRms * sound.size();
}

void taper(std::vector<float>& sound) {
    for (size_t i = 0; i < sound.size(); ++i)
        sound[i] *= 0.5f - 0.5f * std::cos(2 * std::numbers::pi_v<float> * i / sound.size());
}

} // namespace qivmme::audio
