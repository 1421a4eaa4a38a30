#pragma once

#include "rtc/media/audio/processing/EchoFilter.h"

namespace qivmme::audio {

/// Tells whether the microphone holds the echo that was predicted, and whether it holds anything else. Where the echo
/// is the loudest sound its phases are as predicted, whereas those of the near end, and of an echo that has moved, are
/// random. By loudness alone these two could not be told apart.
class EchoAgreement {
public:
    /// `filter` has just made this prediction.
    void look(const Frame& heard, const EchoFilter& filter, const EchoFilter::Block& predicted);
    /// For an echo that is predicted in another way from now on.
    void restart() { conclude(false); }

    /// Whether the echo is where it was predicted. After a pause of the far end that has to be shown anew.
    bool holds() const { return _holds; }
    /// Whether that echo isn't all that there is.
    bool nearTalks() const { return _nearTalks; }

private:
    void judge(float agreement);
    void conclude(bool holds);

    static constexpr size_t Size = 512;
    /// 200 Hz to 7.8 kHz.
    static constexpr size_t FirstBin = 7;
    static constexpr size_t EndBin = 250;
    using Powers = std::array<float, EndBin>;

    Fft _fft{Size};
    std::vector<float> _window;
    /// The last two frames: the microphone's sound is the real part, and the prediction the imaginary one.
    Spectrum _sound = Spectrum(2 * FrameSamples);
    std::complex<float> _lastSample;

    /// The microphone's, and the least that it has been of late; the echo's, with its ringing.
    Powers _heard{};
    Powers _background{};
    Powers _echo{};

    bool _holds = false;
    float _agreement = 0;
    bool _nearTalks = false;
    int _nearFrames = 0;
    int _framesSinceNear = 1000;
    int _quietFrames = 0;
    /// While the phases disagree: the frames, and their mean agreement, in which the last ones count the most.
    int _doubtfulFrames = 0;
    float _doubtfulAgreement = 0;
};

} // namespace qivmme::audio
