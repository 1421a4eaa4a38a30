#pragma once

#include "rtc/media/audio/processing/EchoFilter.h"

namespace qivmme::audio {

/// The last 20 ms of the microphone's sound, of the echo that was predicted for it, and of that part of the echo which
/// comes from the speaker's distortion, as spectra of pre-emphasised sound.
class EchoSpectra {
public:
    static constexpr size_t Size = 512;
    /// 200 Hz to 7.8 kHz. The other bins aren't looked at.
    static constexpr size_t FirstBin = 7;
    static constexpr size_t EndBin = 250;
    using Powers = std::array<float, EndBin>;
    using Bins = std::array<std::complex<float>, EndBin>;

    /// The last 20 ms of a stream, pre-emphasised.
    class Sound {
    public:
        void add(const EchoFilter::Block& newest);

    private:
        friend EchoSpectra;
        std::array<float, 2 * FrameSamples> _samples{};
        float _last = 0;
    };

    EchoSpectra();

    /// `echo` and `distortion` must hold what was predicted for that frame.
    void look(const Frame& heard, const Sound& echo, const Sound& distortion);

    const Bins& heard() const { return _heard; }
    const Bins& echo() const { return _echo; }
    const Bins& distortion() const { return _distortion; }
    // Over all bins: the two sounds' powers, and what they have in common.
    float heardPower() const { return _heardSum; }
    float echoPower() const { return _echoSum; }
    float common() const { return _common; }
    /// The least that the microphone has heard of late.
    const Powers& background() const { return _background; }
    /// Whether the microphone was, which distorts a loud echo.
    bool isOverloaded() const { return _framesSinceOverload < 2; }

    static constexpr float WindowPeak = 2;
    /// The power of a bin, for each sample's in a spectrum of EchoFilter's.
    static constexpr float WindowPower = WindowPeak * WindowPeak * 0.375f * 2 * FrameSamples;

private:
    void transform(const Sound& sound, Bins& bins) const;

    Fft _fft{Size};
    std::vector<float> _window;
    Sound _heardSound;
    int _framesSinceOverload = 2;
    Bins _heard{};
    Bins _echo{};
    Bins _distortion{};
    float _heardSum = 0;
    float _echoSum = 0;
    float _common = 0;
    Powers _heardPower{};
    Powers _background{};
};

} // namespace qivmme::audio
