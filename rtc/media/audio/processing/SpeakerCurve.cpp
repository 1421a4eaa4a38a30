#include "rtc/media/audio/processing/SpeakerCurve.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace qivmme::audio {
namespace {

/// From one level to the next, 3 dB.
constexpr float Step = 1.4125f;

constexpr float Memory = 0.995f;
constexpr float FaintestLeft = 1e4f;
constexpr float FaintestEcho = 1e-3f;
/// Keeps parts that are nearly alike from being weighed against each other.
constexpr float Damping = 1.001f;
constexpr int Rounds = 4;

/// A speaker distorts when the bent sound explains so much of what the straight one leaves.
constexpr float LeastExplained = 0.1f;
constexpr float LeastEcho = 0.3f;

/// With several sums side by side it takes a fraction of the time.
float product(const EchoFilter::Block& a, const EchoFilter::Block& b) {
    std::array<float, 16> sums{};
    for (size_t i = 0; i < a.size(); i += sums.size())
        for (size_t k = 0; k < sums.size(); ++k)
            sums[k] += a[i + k] * b[i + k];
    return std::accumulate(sums.begin(), sums.end(), 0.f);
}

} // namespace

float SpeakerCurve::beyond(float sample, size_t level) {
    static const std::array<float, Levels> levels = [] {
        std::array<float, Levels> made;
        for (size_t i = 0; i < Levels; ++i)
            made[i] = LowestLevel * std::pow(Step, float(i));
        return made;
    }();
    return sample - std::clamp(sample, -levels[level], levels[level]);
}

EchoFilter::Block SpeakerCurve::bend(const Frame& played) const {
    EchoFilter::Block bent;
    std::ranges::copy(played, bent.begin());
    for (size_t level = 0; level < Levels; ++level)
        if (_bends[level] > 0)
            for (size_t i = 0; i < bent.size(); ++i)
                bent[i] -= _bends[level] * beyond(played[i], level);
    return bent;
}

void SpeakerCurve::add(const Frame& played, const Frame& heard, const EchoFilter& filter) {
    EchoFilter::Block part;
    std::ranges::copy(played, part.begin());
    _played[0].add(part);
    for (size_t level = 0; level < Levels; ++level) {
        std::ranges::transform(played, part.begin(), [level](float sample) { return -beyond(sample, level); });
        _played[1 + level].add(part);
    }
    std::ranges::transform(heard, _sound.begin(),
                           [this](float sample) { return PlayedSpectra::emphasise(sample, _lastHeard); });
    std::ranges::transform(_played, _echoes.begin(),
                           [&filter](const PlayedSpectra& part) { return filter.echoOf(part); });

    float last = _distortion.back();
    _distortion = {};
    for (size_t level = 0; level < Levels; ++level)
        for (size_t i = 0; i < _distortion.size(); ++i)
            _distortion[i] += _bends[level] * _echoes[1 + level][i];
    for (float& sample : _distortion) {
        sample += PlayedSpectra::Emphasis * last;
        last = sample;
    }
}

// A speaker's curve is taken to be made of straight pieces. What was heard is then the echo of the sound as it was
// played, less some of the echo of what lies beyond each level: least squares tell how much.
void SpeakerCurve::learn() {
    EchoFilter::Block left = _sound;
    for (size_t part = 0; part < Parts; ++part)
        for (size_t i = 0; i < left.size(); ++i)
            left[i] -= _weights[part] * _echoes[part][i];

    // The louder the near end the less a frame counts.
    const float trust = 1 / (product(left, left) + FaintestLeft);
    const auto add = [trust](float& sum, float value) { sum = Memory * sum + trust * value; };
    add(_heard, product(_sound, _sound));
    for (size_t a = 0; a < Parts; ++a) {
        add(_inHeard[a], product(_sound, _echoes[a]));
        for (size_t b = 0; b <= a; ++b) {
            add(_common[a][b], product(_echoes[a], _echoes[b]));
            _common[b][a] = _common[a][b];
        }
    }
    fit();
}

void SpeakerCurve::fit() {
    const auto others = [this](size_t part) {
        return std::inner_product(_weights.begin(), _weights.end(), _common[part].begin(), 0.f) -
               _weights[part] * _common[part][part];
    };
    for (int round = 0; round < Rounds; ++round)
        for (size_t part = 0; part < Parts; ++part)
            _weights[part] =
                std::max((_inHeard[part] - others(part)) / (Damping * _common[part][part] + FaintestEcho), 0.f);

    const float leftByStraight = _heard - _inHeard[0] * _inHeard[0] / (_common[0][0] + FaintestEcho);
    float leftByBent = _heard;
    for (size_t part = 0; part < Parts; ++part)
        leftByBent += _weights[part] * (others(part) + _weights[part] * _common[part][part] - 2 * _inHeard[part]);
    const bool distorts = _weights[0] > LeastEcho && leftByBent < (1 - LeastExplained) * leftByStraight;
    for (size_t level = 0; level < Levels; ++level)
        _bends[level] = distorts ? _weights[1 + level] / _weights[0] : 0;
}

} // namespace qivmme::audio
