#include "tests/rtc/media/audio/rig/EchoRoom.h"

#include "rtc/media/sound/Fft.h"

#include <bit>
#include <numbers>
#include <random>

namespace support {
namespace {

using namespace qivmme::audio;

/// The direct sound, and reflections of nearly as much energy that fall by 60 dB in 150 ms.
std::vector<float> roomResponse(std::mt19937& random) {
    std::vector<float> response(150 * SamplesPerMs);
    std::normal_distribution<float> reflection(0, 0.025f);
    for (size_t i = 2 * SamplesPerMs; i < response.size(); ++i)
        response[i] = reflection(random) * factorOfDb(-60.f * float(i) / float(response.size()));
    response[0] = 0.4f;
    return response;
}

std::vector<float> convolved(SoundSpan sound, const std::vector<float>& response) {
    const size_t size = std::bit_ceil(sound.size() + response.size());
    const Fft fft(size);
    Spectrum spectrum = fft.forward({sound.begin(), sound.end()});
    const Spectrum filter = fft.forward(response);
    for (size_t bin = 0; bin < size; ++bin)
        spectrum[bin] *= filter[bin] / float(size);
    return fft.inverse(std::move(spectrum));
}

double sampleAt(const std::vector<float>& sound, double position) {
    constexpr int Reach = 40;
    const auto nearest = static_cast<int64_t>(std::round(position));
    if (double(nearest) == position)
        return nearest >= 0 ? sound[nearest] : 0;
    double value = 0;
    for (int64_t i = std::max<int64_t>(nearest - Reach, 0); i <= nearest + Reach; ++i) {
        const double x = std::numbers::pi * (double(i) - position);
        value += sound[i] * std::sin(x) / x * (0.5 + 0.5 * std::cos(x / (Reach + 1)));
    }
    return value;
}

} // namespace

Sound EchoRoom::echoOf(SoundSpan played) const {
    std::mt19937 random(static_cast<unsigned>(delayMs));
    const std::vector<float> inRoom = convolved(played, roomResponse(random));
    std::normal_distribution<double> noise(0, 1);
    Sound heard(played.size());
    for (size_t i = 0; i < heard.size(); ++i)
        heard[i] = toSample(
            float(sampleAt(inRoom, double(i) * (1 + driftPpm / 1e6) - delayMs * SamplesPerMs) + noise(random)));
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
