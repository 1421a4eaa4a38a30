#include "tests/rtc/media/audio/rig/EchoRoom.h"

#include "rtc/media/sound/Fft.h"

#include <algorithm>
#include <bit>
#include <numbers>
#include <numeric>
#include <random>

namespace support {
namespace {

using namespace qivmme::audio;

/// The direct sound, and reflections of nearly as much energy that fall by 60 dB while the room rings.
std::vector<float> roomResponse(const EchoRoom& room) {
    constexpr unsigned DelaysAtEachPlace = 1000;
    std::mt19937 random(static_cast<unsigned>(room.delayMs) + DelaysAtEachPlace * room.place);
    std::vector<float> response(size_t(std::max(room.ringsMs, 1)) * SamplesPerMs);
    std::normal_distribution<float> reflection(0, 0.0625f);
    for (size_t i = 2 * SamplesPerMs; i < response.size(); ++i)
        response[i] = reflection(random) * factorOfDb(-60.f * float(i) / float(response.size()));
    response[0] = 1;
    const float energy = std::inner_product(response.begin(), response.end(), response.begin(), 0.f);
    for (float& tap : response)
        tap *= factorOfDb(float(room.echoDb)) / std::sqrt(energy);
    return response;
}

std::vector<float> convolved(const std::vector<float>& sound, const std::vector<float>& response) {
    const size_t size = std::bit_ceil(sound.size() + response.size());
    const Fft fft(size);
    Spectrum spectrum = fft.forward(sound);
    const Spectrum filter = fft.forward(response);
    for (size_t bin = 0; bin < fft.bins(); ++bin)
        spectrum[bin] *= filter[bin] / float(size);
    return fft.inverse(spectrum);
}

float sampleAt(SoundSpan sound, double position) {
    constexpr int Reach = 40;
    const auto nearest = static_cast<int64_t>(std::round(position));
    const auto end = std::min<int64_t>(nearest + Reach + 1, std::ssize(sound));
    if (double(nearest) == position)
        return nearest >= 0 && nearest < end ? sound[size_t(nearest)] : 0;
    double value = 0;
    for (int64_t i = std::max<int64_t>(nearest - Reach, 0); i < end; ++i) {
        const double x = std::numbers::pi * (double(i) - position);
        value += sound[size_t(i)] * std::sin(x) / x * (0.5 + 0.5 * std::cos(x / (Reach + 1)));
    }
    return float(value);
}

/// With as much taken off the peaks as makes this distortion.
Sound clipped(SoundSpan sound, double distortionDb) {
    Sound clipped(sound.begin(), sound.end());
    Sound cutOff(sound.size());
    for (int ceiling = peakOf(sound); ceiling > 0 && levelDb(cutOff) < levelDb(clipped) + distortionDb;
         ceiling -= ceiling / 32 + 1)
        for (size_t i = 0; i < sound.size(); ++i) {
            clipped[i] = int16_t(std::clamp<int>(sound[i], -ceiling, ceiling));
            cutOff[i] = int16_t(sound[i] - clipped[i]);
        }
    return clipped;
}

/// The speaker's sound, at the times of the microphone's clock.
std::vector<float> spoken(const EchoRoom& room, SoundSpan original) {
    const Sound played =
        room.distortionDb ? clipped(original, *room.distortionDb) : Sound(original.begin(), original.end());
    std::vector<float> sound(played.size());
    auto loudness = room.loudness.begin();
    float factor = 1;
    auto jump = room.jumps.begin();
    int delayMs = room.delayMs;
    size_t silentUntil = 0;
    for (size_t i = 0; i < sound.size(); ++i) {
        if (jump != room.jumps.end() && double(i) >= jump->atSeconds * SampleRate) {
            delayMs = jump->delayMs;
            silentUntil = i + size_t(jump->silentMs) * SamplesPerMs;
            ++jump;
        }
        if (loudness != room.loudness.end() && double(i) >= loudness->atSeconds * SampleRate)
            factor = factorOfDb(float((loudness++)->db));
        if (i >= silentUntil)
            sound[i] = factor * sampleAt(played, double(i) * (1 + room.driftPpm / 1e6) - delayMs * SamplesPerMs);
    }
    return sound;
}

} // namespace

Sound EchoRoom::echoOf(SoundSpan played) const {
    std::vector<float> inRoom = convolved(spoken(*this, played), roomResponse(*this));
    std::mt19937 random;
    std::normal_distribution<float> noise(0, 1);
    Sound heard(played.size());
    std::ranges::transform(inRoom.begin(), inRoom.begin() + std::ssize(heard), heard.begin(),
                           [&](float sample) { return toSample(sample + noise(random)); });
    return heard;
}

Sound cancelEcho(MicrophoneProcessor& processor, SoundSpan played, SoundSpan microphone) {
    processor.settings().cancelsEcho = true;
    Sound left;
    for (size_t i = 0; i + FrameSamples <= played.size(); i += FrameSamples) {
        Frame frame;
        std::ranges::copy(played.subspan(i, FrameSamples), frame.begin());
        processor.addPlayed(frame);
        std::ranges::copy(microphone.subspan(i, FrameSamples), frame.begin());
        processor.cancelEcho(frame);
        processor.enhance(frame);
        append(left, frame);
    }
    return left;
}

SoundSpan between(SoundSpan sound, double fromSeconds, double toSeconds) {
    return sound.first(static_cast<size_t>(toSeconds * SampleRate))
        .subspan(static_cast<size_t>(fromSeconds * SampleRate));
}

} // namespace support
