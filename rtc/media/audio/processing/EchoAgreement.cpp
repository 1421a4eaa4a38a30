#include "rtc/media/audio/processing/EchoAgreement.h"

#include "rtc/media/audio/processing/SoundHistory.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

constexpr float LeastBackground = 100;
constexpr float BackgroundRise = 1.005f;
constexpr float HeardMemory = 0.85f;

/// From one frame, and from one bin, to the next.
constexpr float Ringing = 0.7f;
constexpr float Neighbour = 0.3f;

/// What is left counts as the near end's where it is so far above the echo's likely rest: some share of the echo, and
/// more than the filter itself thinks.
constexpr float AboveRest = 8;
constexpr float EchoLeft = 0.5f;
constexpr float UncertaintyLeft = 16;
constexpr float LeastNearShare = 0.3f;

/// Phases are compared up to 5 kHz, where the echo is heard.
constexpr size_t EndPhaseBin = 160;
constexpr int LeastBins = 20;
constexpr float AudibleEcho = 5;

/// The mean cosine of the angle between the phases is 1 for the same, and 0 for any. While both ends talk it is mostly
/// above this. A bin counts the less the more the echo is drowned in it.
constexpr float EvenOdds = 0.25f;
constexpr float MostTrust = 0.3f;
constexpr float LeastTrust = -0.35f;
/// A talker who begins leaves at first so much of the agreement. After a jump it is less.
constexpr float AgreesAtOnset = 0.5f;
constexpr float NothingButEcho = 0.9f;

constexpr int FramesToBeNear = 2;
constexpr int NearMemoryFrames = 50;
constexpr int PauseFrames = 30;

} // namespace

EchoAgreement::EchoAgreement() {
    _background.fill(std::numeric_limits<float>::max());
    taper(_window);
}

void EchoAgreement::restart() {
    _trust = LeastTrust;
}

void EchoAgreement::look(const Frame& heard, const EchoFilter& filter, const EchoFilter::Block& predicted) {
    std::copy(_sound.begin() + FrameSamples, _sound.end(), _sound.begin());
    for (size_t i = 0; i < FrameSamples; ++i)
        _sound[FrameSamples + i] =
            EchoFilter::emphasise(std::complex<float>(float(heard[i]), predicted[i]), _lastSample);
    Spectrum both(Size);
    std::ranges::transform(_sound, _window, both.begin(), std::multiplies<>());
    _fft.transform(both);

    // The filter gives the power of a sample; here a bin has that of the window, and twice the amplitude.
    constexpr float WindowPower = 4 * 0.375f * 2 * FrameSamples;
    Phases phases;
    float all = 1;
    float near = 0;
    float neighbour = 0;
    for (size_t bin = FirstBin; bin < EndBin; ++bin) {
        const std::complex<float> mirrored = std::conj(both[Size - bin]);
        const std::complex<float> microphone = both[bin] + mirrored;
        const std::complex<float> difference = both[bin] - mirrored;
        const std::complex<float> echo(difference.imag(), -difference.real());
        const float heardPower = std::norm(microphone);
        const float echoPower = std::norm(echo);

        _heard[bin] = std::lerp(heardPower, _heard[bin], HeardMemory);
        _background[bin] = std::max(std::min(_heard[bin], BackgroundRise * _background[bin]), LeastBackground);
        _echo[bin] = std::max({echoPower, Neighbour * std::exchange(neighbour, echoPower), Ringing * _echo[bin]});

        const float left = std::min(std::norm(microphone - echo), heardPower);
        const float rest =
            UncertaintyLeft * WindowPower * filter.uncertainty()[bin] + EchoLeft * _echo[bin] + _background[bin];
        all += left;
        near += left > AboveRest * rest ? left : 0;
        if (bin < EndPhaseBin && echoPower > AudibleEcho * _background[bin]) {
            const float product = microphone.real() * echo.real() + microphone.imag() * echo.imag();
            const float weight = std::min(std::sqrt(echoPower / (heardPower + 1)), 1.f);
            phases.agreement += weight * product / std::sqrt(heardPower * echoPower + 1);
            phases.weight += weight;
            ++phases.bins;
        }
    }
    judge(phases, near > LeastNearShare * all);
}

void EchoAgreement::judge(const Phases& phases, bool muchIsLeft) {
    const bool expected = phases.bins >= LeastBins;
    _quietFrames = expected ? 0 : _quietFrames + 1;
    if (expected)
        _trust = std::clamp(_trust + (phases.agreement - EvenOdds * phases.weight) / float(phases.bins), LeastTrust,
                            MostTrust);
    else if (_quietFrames == PauseFrames)
        restart();

    const bool wasNear = _framesToRememberNear > 0;
    const bool mayBeNear = !expected || (phases.agreement < NothingButEcho * phases.weight &&
                                         (wasNear || phases.agreement > AgreesAtOnset * phases.weight));
    const bool seemsNear = muchIsLeft && holds() && mayBeNear;
    _nearFrames = seemsNear ? _nearFrames + 1 : 0;
    _nearTalks = _nearFrames >= (wasNear ? 1 : FramesToBeNear);
    _framesToRememberNear = _nearTalks ? NearMemoryFrames : std::max(_framesToRememberNear - 1, 0);
}

} // namespace qivmme::audio
