#include "rtc/media/sound/Fft.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numbers>

namespace qivmme::audio {
namespace {

constexpr size_t Width = 4;
using Lanes [[gnu::vector_size(Width * sizeof(float))]] = float;

Lanes load(const float* from) {
    Lanes lanes;
    std::memcpy(&lanes, from, sizeof lanes);
    return lanes;
}

Lanes reversed(Lanes lanes) {
    return __builtin_shufflevector(lanes, lanes, 3, 2, 1, 0);
}

/// Complex numbers: one, or four at once.
template <class Value>
struct Points {
    Value real;
    Value imaginary;

    Points operator+(Points other) const { return {real + other.real, imaginary + other.imaginary}; }
    Points operator-(Points other) const { return {real - other.real, imaginary - other.imaginary}; }
    Points operator*(Points other) const {
        return {real * other.real - imaginary * other.imaginary, real * other.imaginary + imaginary * other.real};
    }
    /// By a quarter of a circle.
    Points turnedBack() const { return {imaginary, -real}; }
};

/// The last first, and conjugated.
Points<Lanes> mirrored(Points<Lanes> points) {
    return {reversed(points.real), -reversed(points.imaginary)};
}

/// As the tables hold them: four real parts, then the four imaginary ones.
Points<Lanes> turnsAt(const float* table) {
    return {load(table), load(table + Width)};
}

/// Real and imaginary parts that lie apart.
struct Parts {
    float* real;
    float* imaginary;

    Points<Lanes> at(size_t i) const { return {load(real + i), load(imaginary + i)}; }
    void set(size_t i, Points<Lanes> points) const {
        std::memcpy(real + i, &points.real, sizeof points.real);
        std::memcpy(imaginary + i, &points.imaginary, sizeof points.imaginary);
    }
};

/// Adds the factors that turn each of `count` points by `share` of a circle more than the one before.
void addTurns(std::vector<float>& table, size_t count, double share) {
    for (size_t first = 0; first < count; first += Width)
        for (const double quarter : {0.25, 0.})
            for (size_t point = first; point < first + Width; ++point)
                table.push_back(float(std::sin(2 * std::numbers::pi * (quarter - double(point) * share))));
}

/// One point of each of four transforms makes four points of the one that they join to. The first transform is of every
/// fourth sample, the second of those two later, and the others of those between.
template <class Value>
std::array<Points<Value>, 4> joined(Points<Value> a, Points<Value> b, Points<Value> c, Points<Value> d) {
    const Points<Value> even = a + b;
    const Points<Value> odd = c + d;
    const Points<Value> evenDifference = a - b;
    const Points<Value> oddDifference = (c - d).turnedBack();
    return {even + odd, evenDifference + oddDifference, even - odd, evenDifference - oddDifference};
}

void joinFours(Parts parts, size_t quarter, const float* turns) {
    for (size_t i = 0; i < quarter; i += Width) {
        const auto turned = [&](size_t which) {
            return parts.at(which * quarter + i) * turnsAt(turns + 2 * ((which - 1) * quarter + i));
        };
        const std::array<Points<Lanes>, 4> whole = joined(parts.at(i), turned(1), turned(2), turned(3));
        for (size_t which = 0; which < 4; ++which)
            parts.set(which * quarter + i, whole[which]);
    }
}

void joinTwo(Parts parts, size_t half, const float* turns) {
    for (size_t i = 0; i < half; i += Width) {
        const Points<Lanes> even = parts.at(i);
        const Points<Lanes> odd = parts.at(half + i) * turnsAt(turns + 2 * i);
        parts.set(i, even + odd);
        parts.set(half + i, even - odd);
    }
}

} // namespace

// A real signal is transformed as half as many complex points, of two samples each.
Fft::Fft(size_t size) : _size(size), _order(size / 8) {
    const size_t points = size / 2;
    for (size_t i = 1; i < _order.size(); ++i)
        _order[i] = _order[i / 2] / 2 + i % 2 * (_order.size() / 2);
    size_t joined = 4;
    for (; 4 * joined <= points; joined *= 4)
        for (const int factor : {2, 1, 3})
            addTurns(_turns, joined, factor / double(4 * joined));
    if (joined < points)
        addTurns(_turns, joined, 1 / double(points));
    addTurns(_foldTurns, points / 2, 1 / double(size));
}

Spectrum Fft::forward(std::vector<float> signal) const {
    signal.resize(_size);
    std::vector<float> real(bins());
    std::vector<float> imaginary(bins());
    forward(signal, real, imaginary);
    Spectrum spectrum(bins());
    std::ranges::transform(real, imaginary, spectrum.begin(), [](float a, float b) { return std::complex(a, b); });
    return spectrum;
}

std::vector<float> Fft::inverse(const Spectrum& spectrum) const {
    std::vector<float> real(bins());
    std::vector<float> imaginary(bins());
    std::ranges::transform(spectrum, real.begin(), [](std::complex<float> value) { return value.real(); });
    std::ranges::transform(spectrum, imaginary.begin(), [](std::complex<float> value) { return value.imag(); });
    std::vector<float> signal(_size);
    inverse(real, imaginary, signal);
    return signal;
}

void Fft::forward(std::span<const float> signal, std::span<float> real, std::span<float> imaginary) const {
    transform(signal, real, imaginary);
    real[_size / 2] = real[0];
    imaginary[_size / 2] = imaginary[0];
    fold(real, imaginary, Direction::Forward);
}

// With the real and the imaginary parts exchanged before and after it, the forward transform is the inverse one.
void Fft::inverse(std::span<float> real, std::span<float> imaginary, std::span<float> signal) const {
    const auto exchange = [&] {
        for (size_t i = 0; i < _size / 2; ++i) {
            signal[2 * i] = imaginary[i];
            signal[2 * i + 1] = real[i];
        }
    };
    fold(real, imaginary, Direction::Inverse);
    exchange();
    transform(signal, real, imaginary);
    exchange();
}

void Fft::transform(std::span<const float> signal, std::span<float> real, std::span<float> imaginary) const {
    const size_t points = _size / 2;
    for (size_t group = 0; group < _order.size(); ++group) {
        const auto point = [&](size_t quarter) {
            const float* samples = &signal[2 * _order[group] + quarter * points / 2];
            return Points<float>{samples[0], samples[1]};
        };
        const std::array<Points<float>, 4> whole = joined(point(0), point(2), point(1), point(3));
        for (size_t i = 0; i < 4; ++i) {
            real[4 * group + i] = whole[i].real;
            imaginary[4 * group + i] = whole[i].imaginary;
        }
    }

    const float* turns = _turns.data();
    size_t joined = 4;
    for (; 4 * joined <= points; joined *= 4) {
        for (size_t start = 0; start < points; start += 4 * joined)
            joinFours({&real[start], &imaginary[start]}, joined, turns);
        turns += 6 * joined;
    }
    if (joined < points)
        joinTwo({real.data(), imaginary.data()}, joined, turns);
}

/// Turns the transform of the complex points into that of the real signal, or back: both mix each bin with its mirror
/// image.
void Fft::fold(std::span<float> real, std::span<float> imaginary, Direction direction) const {
    const Parts parts{real.data(), imaginary.data()};
    const size_t last = _size / 2;
    const bool isInverse = direction == Direction::Inverse;
    const float factor = isInverse ? 1 : 0.5f;
    for (size_t i = 0; i < last / 2; i += Width) {
        const size_t mirror = last - i - (Width - 1);
        Points<Lanes> turn = turnsAt(&_foldTurns[2 * i]).turnedBack();
        turn = {factor * turn.real, (isInverse ? -factor : factor) * turn.imaginary};
        const Points<Lanes> here = parts.at(i);
        const Points<Lanes> there = mirrored(parts.at(mirror));
        const Points<Lanes> sum = here + there;
        const Points<Lanes> same{factor * sum.real, factor * sum.imaginary};
        const Points<Lanes> different = (here - there) * turn;
        parts.set(i, same + different);
        parts.set(mirror, mirrored(same - different));
    }
    real[last / 2] *= 2 * factor;
    imaginary[last / 2] *= -2 * factor;
}

} // namespace qivmme::audio
