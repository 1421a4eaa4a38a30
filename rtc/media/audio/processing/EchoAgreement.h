#pragma once

#include "rtc/media/audio/processing/EchoFilter.h"

namespace qivmme::audio {

/// Tells whether the microphone holds the echo that was predicted, and whether it holds anything else. Where the echo
/// is the loudest sound its phases are as predicted, whereas those of the near end, and of an echo that has moved, are
/// random. By loudness alone these two could not be told apart.
class EchoAgreement {
public:
    EchoAgreement();

    /// `filter` has just made this prediction.
    void look(const Frame& heard, const EchoFilter& filter, const EchoFilter::Block& predicted);
    /// For an echo that is predicted in another way from now on.
    void restart();

    /// Whether the echo is where it was predicted. After a pause of the far end that has to be shown anew.
    bool holds() const { return _trust > 0; }
    /// Whether an echo that should be heard isn't there.
    bool fails() const { return !holds() && _quietFrames == 0; }
    /// Whether the echo isn't all that there is.
    bool nearTalks() const { return _nearTalks; }

private:
    /// Sums over the bins in which an echo is expected.
    struct Phases {
        int bins = 0;
        float weight = 0;
        float agreement = 0;
    };

    void judge(const Phases& phases, bool muchIsLeft);

    static constexpr size_t Size = 512;
    /// 200 Hz to 7.8 kHz.
    static constexpr size_t FirstBin = 7;
    static constexpr size_t EndBin = 250;
    using Powers = std::array<float, EndBin>;

    Fft _fft{Size};
    std::vector<float> _window = std::vector<float>(2 * FrameSamples, 1);
    /// The last two frames: the microphone's sound is the real part, and the prediction the imaginary one.
    Spectrum _sound = Spectrum(2 * FrameSamples);
    std::complex<float> _lastSample;

    /// The microphone's, and the least that it has been of late; the echo's, with its ringing.
    Powers _heard{};
    Powers _background{};
    Powers _echo{};

    /// Grows with each frame whose phases agree and shrinks with the others, within narrow limits.
    float _trust = -1;
    int _quietFrames = 0;
    int _nearFrames = 0;
    bool _nearTalks = false;
    int _framesToRememberNear = 0;
};

} // namespace qivmme::audio
