#include "rtc/media/audio/processing/NearEnd.h"

#include <algorithm>

namespace qivmme::audio {
namespace {

/// From one frame, and from one bin, to the next.
constexpr float Ringing = 0.7f;
constexpr float Neighbour = 0.3f;

/// What is left counts as the near end's where it is so far above the echo's likely rest: some share of the echo, and
/// more than the filter itself thinks.
constexpr float AboveRest = 8;
constexpr float EchoLeft = 0.5f;
constexpr float UncertaintyLeft = 16;
constexpr float LeastNearShare = 0.3f;

/// A talker who begins leaves at first so much of the phases' agreement. After a jump it is less.
constexpr float AgreesAtOnset = 0.5f;
constexpr float NothingButEcho = 0.9f;

constexpr int FramesToTalk = 2;
constexpr int MemoryFrames = 50;

} // namespace

void NearEnd::look(const EchoSpectra& spectra, const EchoFilter& filter, const EchoPhases& phases) {
    float all = 1;
    float near = 0;
    float neighbour = 0;
    for (size_t bin = EchoSpectra::FirstBin; bin < EchoSpectra::EndBin; ++bin) {
        const float echoPower = std::norm(spectra.echo()[bin]);
        _echo[bin] = std::max({echoPower, Neighbour * std::exchange(neighbour, echoPower), Ringing * _echo[bin]});
        const float left =
            std::min(std::norm(spectra.heard()[bin] - spectra.echo()[bin]), std::norm(spectra.heard()[bin]));
        const float rest = UncertaintyLeft * EchoSpectra::WindowPower * filter.uncertainty()[bin] +
                           EchoLeft * _echo[bin] + spectra.background()[bin];
        all += left;
        near += left > AboveRest * rest ? left : 0;
    }

    const bool wasThere = _framesToRemember > 0;
    const bool mayTalk = !phases.areExpected() ||
                         (phases.agreement() < NothingButEcho && (wasThere || phases.agreement() > AgreesAtOnset));
    const bool seemsToTalk = near > LeastNearShare * all && phases.hold() && mayTalk;
    _frames = seemsToTalk ? _frames + 1 : 0;
    _talks = _frames >= (wasThere ? 1 : FramesToTalk);
    _framesToRemember = _talks ? MemoryFrames : std::max(_framesToRemember - 1, 0);
}

} // namespace qivmme::audio
