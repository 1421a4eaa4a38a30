#include "rtc/media/audio/processing/EchoAgreement.h"

#include <algorithm>
#include <numbers>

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
constexpr float NothingButEcho = 0.9f;

/// Phases are compared up to 5 kHz, where the echo is heard.
constexpr size_t EndPhaseBin = 160;
constexpr int LeastBins = 20;
constexpr float AudibleEcho = 5;

/// The mean cosine of the angle between the phases: 1 is for the same, 0 for any.
constexpr float SurelyAgrees = 0.6f;
constexpr float MostlyAgrees = 0.75f;
constexpr float AgreesInSpeech = 0.2f;
constexpr float StillAgreesInSpeech = 0.1f;

constexpr int FramesToBeNear = 2;
constexpr int FramesToJudge = 8;
constexpr int MixedFrames = 2;
constexpr float DoubtMemoryFrames = 12;
constexpr int NearMemoryFrames = 50;
constexpr int PauseFrames = 30;

} // namespace

void EchoAgreement::look(const Frame& heard, const EchoFilter& filter, const EchoFilter::Block& predicted) {
    if (_window.empty()) {
        _background.fill(std::numeric_limits<float>::max());
        for (size_t i = 0; i < _sound.size(); ++i)
            _window.push_back(0.5f - 0.5f * std::cos(2 * std::numbers::pi_v<float> * float(i) / float(_sound.size())));
    }
    std::copy(_sound.begin() + FrameSamples, _sound.end(), _sound.begin());
    for (size_t i = 0; i < FrameSamples; ++i)
        _sound[FrameSamples + i] =
            EchoFilter::emphasise(std::complex<float>(float(heard[i]), predicted[i]), _lastSample);
    Spectrum both(Size);
    std::ranges::transform(_sound, _window, both.begin(), std::multiplies<>());
    _fft.transform(both);

    // The filter gives the power of a sample; here a bin has that of the window, and twice the amplitude.
    constexpr float WindowPower = 4 * 0.375f * 2 * FrameSamples;
    float agreement = 0;
    int bins = 0;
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
            agreement += product / std::sqrt(heardPower * echoPower + 1);
            ++bins;
        }
    }
    _quietFrames = bins < LeastBins ? _quietFrames + 1 : 0;
    if (_quietFrames == 0)
        judge(agreement / float(bins));
    else if (_quietFrames == PauseFrames)
        conclude(false);

    // In the frame in which an echo jumps, its old place still holds, and the rest of it seems to be the near end.
    const bool seemsNear = _holds && near > LeastNearShare * all && _agreement < NothingButEcho;
    _nearFrames = seemsNear ? _nearFrames + 1 : 0;
    _nearTalks = _nearFrames >= (_framesSinceNear < NearMemoryFrames || _agreement > MostlyAgrees ? 1 : FramesToBeNear);
    _framesSinceNear = _nearTalks ? 0 : _framesSinceNear + 1;
}

void EchoAgreement::judge(float agreement) {
    _agreement = agreement;
    if (agreement > SurelyAgrees) {
        conclude(true);
        return;
    }
    ++_doubtfulFrames;
    // The first ones still hold some sound from before.
    const float counted = std::clamp(float(_doubtfulFrames - MixedFrames), 1.f, DoubtMemoryFrames);
    _doubtfulAgreement = std::lerp(_doubtfulAgreement, agreement, 1 / counted);
    // It takes some frames to tell whether the echo has moved or the near end talks over it. Until then the near end is
    // believed to go on as it did.
    if (_doubtfulFrames < FramesToJudge)
        _holds = _holds && _framesSinceNear < NearMemoryFrames;
    else
        _holds = _doubtfulAgreement > (_holds ? StillAgreesInSpeech : AgreesInSpeech);
}

void EchoAgreement::conclude(bool holds) {
    _holds = holds;
    _doubtfulFrames = 0;
    _doubtfulAgreement = 0;
}

} // namespace qivmme::audio
