#include "rtc/media/audio/processing/MissedEcho.h"

namespace qivmme::audio {
namespace {

constexpr float Memory = 0.98f;
/// So much of what is left goes with what was played. By chance, and where the path is right, it is mostly below 0.15.
constexpr float LeastShare = 0.3f;
/// In each bin, as of noise at -70 dBFS. Less may be the rest of an echo that is all but removed.
constexpr float Inaudible = 100 * FrameSamples;
/// A near end that has just begun can reach that share, too.
constexpr int FramesToBeCertain = 15;
constexpr int FramesToLast = 50;

} // namespace

void MissedEcho::look(const PlayedSpectra& played, const PlayedSpectra::Parts& left) {
    float newest = 0;
    for (size_t bin = 0; bin < PlayedSpectra::Bins; ++bin)
        newest += left.real[bin] * left.real[bin] + left.imaginary[bin] * left.imaginary[bin];
    constexpr float Silence = Inaudible * PlayedSpectra::Bins;
    _left = Memory * _left + newest + Silence;
    _heardFrames = Memory * _heardFrames + float(newest > Silence);
    float explained = 0;
    for (size_t partition = 0; partition < Partitions; ++partition) {
        const PlayedSpectra::Parts& sound = played.at(partition);
        auto& [product, power] = _common[partition];
        for (size_t bin = 0; bin < PlayedSpectra::Bins; ++bin) {
            const float real = sound.real[bin];
            const float imaginary = sound.imaginary[bin];
            product.real[bin] = Memory * product.real[bin] + real * left.real[bin] + imaginary * left.imaginary[bin];
            product.imaginary[bin] =
                Memory * product.imaginary[bin] + real * left.imaginary[bin] - imaginary * left.real[bin];
            power[bin] = Memory * power[bin] + real * real + imaginary * imaginary;
            explained += (product.real[bin] * product.real[bin] + product.imaginary[bin] * product.imaginary[bin]) /
                         (power[bin] + 1);
        }
    }
    const float share = explained / _left;
    // The fewer frames there are, the more of them goes with any sound, by chance.
    _likelyFrames = share > LeastShare ? _likelyFrames + 1 : 0;
    _certainFrames = share * (1 - Memory) * _heardFrames > LeastShare ? _certainFrames + 1 : 0;
}

bool MissedEcho::isCertain() const {
    return _certainFrames > FramesToBeCertain;
}

bool MissedEcho::isLasting() const {
    return _likelyFrames > FramesToLast && _certainFrames > 0;
}

} // namespace qivmme::audio
