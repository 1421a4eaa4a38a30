#pragma once

#include "rtc/media/audio/processing/EchoSpectra.h"

namespace qivmme::audio {

/// Turns down those parts of the spectrum in which the rest of an echo is heard, while the near end talks over it. It
/// delays nothing: its filter has the least phase that these gains can have.
class ResidualEchoFilter {
public:
    /// `left` is the power that is in the frame, and `rest` the echo's likely part of it. While he talks they are
    /// evened out over time, which spares his voice; when he stops, the echo's rest is turned down at once.
    void process(Frame& frame, const EchoSpectra::Powers& left, const EchoSpectra::Powers& rest, bool nearTalks);

private:
    static constexpr size_t Size = 256;
    static constexpr size_t Taps = 128;
    using Response = std::array<float, Taps>;

    Response responseFor(const EchoSpectra::Powers& left, const EchoSpectra::Powers& rest, float memory);

    Fft _fft{Size};
    std::array<float, Size / 2 + 1> _left{};
    std::array<float, Size / 2 + 1> _rest{};
    Response _response{1};
    /// The end of the last frame, and this one.
    std::array<float, Taps - 1 + FrameSamples> _sound{};
};

} // namespace qivmme::audio
