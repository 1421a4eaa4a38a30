#include "tests/support/sound/Sound.h"

#include "rtc/media/sound/Fft.h"
#include "rtc/media/sound/WavFile.h"
#include "tests/support/Program.h"
#include "tests/support/TempDir.h"

#include <algorithm>
#include <bit>
#include <istream>
#include <numbers>
#include <numeric>
#include <ostream>
#include <stdexcept>

namespace support {
namespace {

namespace audio = qivmme::audio;

struct Talker {
    const char* voice;
    const char* text;
};

constexpr Talker Talkers[] = {
    {"en-us", "Good morning and welcome to our meeting about baking bread at home. First we weigh the flour and warm "
              "the water, then we knead the dough until it shines. While it rises I shall answer your questions about "
              "ovens, salt and sour starters. Please keep a pencil ready, because the exact times matter very much."},
    {"en+f3", "Yesterday a yellow ferry crossed the quiet harbour just before sunrise. Seven fishermen waved from "
              "their boats as gulls circled over the nets. By noon thick fog had covered every island, so the captain "
              "dropped anchor and told long stories of whales, storms and hidden treasure until the evening came."},
    {"en-gb-scotland+m3", "Which train goes north through the mountains on Tuesday night? My brother bought two cheap "
                          "tickets but lost his jacket near platform nine. If anybody finds a brown leather wallet, "
                          "kindly bring it to the station office, where hot chocolate and a small reward are waiting."},
    {"en-us+f5", "Children enjoy painting purple elephants and orange giraffes on huge sheets of paper. Afterwards "
                 "they wash brushes, sing funny songs and share apples in the garden. Next month our school invites "
                 "all parents to admire the exhibition, judge the pictures and choose a lucky winner together."},
};

constexpr size_t Bands = 16;
constexpr size_t PieceFrames = 30;
constexpr float SameAbove = 0.76f;
constexpr double AudibleDb = -55;

/// For each 10 ms the loudness of each band of telephone speech, one frame after the other.
std::vector<float> spectrogram(SoundSpan sound) {
    constexpr size_t Window = 512;
    constexpr size_t FirstBin = 8;
    constexpr size_t BinsPerBand = 6;
    static const audio::Fft fft(Window);
    std::vector<float> loudness;
    std::vector<float> windowed(Window);
    for (size_t start = 0; start + Window <= sound.size(); start += audio::FrameSamples) {
        for (size_t i = 0; i < Window; ++i)
            windowed[i] = sound[start + i] * std::sin(std::numbers::pi_v<float> * i / Window);
        const audio::Spectrum spectrum = fft.forward(windowed);
        for (size_t band = 0; band < Bands; ++band) {
            float power = 0;
            for (size_t bin = 0; bin < BinsPerBand; ++bin)
                power += std::norm(spectrum[FirstBin + band * BinsPerBand + bin]);
            loudness.push_back(std::pow(power, 0.15f));
        }
    }
    return loudness;
}

/// How the piece's spectrum moves, as a unit vector: without what stays the same through it, and with little of the
/// overall loudness, in which all syllables are alike.
std::vector<float> movement(const std::vector<float>& spectrogram, size_t firstFrame) {
    std::vector<float> piece(PieceFrames * Bands);
    std::copy_n(spectrogram.begin() + firstFrame * Bands, piece.size(), piece.begin());
    for (size_t band = 0; band < Bands; ++band) {
        float mean = 0;
        for (size_t i = band; i < piece.size(); i += Bands)
            mean += piece[i] / PieceFrames;
        for (size_t i = band; i < piece.size(); i += Bands)
            piece[i] -= mean;
    }
    for (auto frame = piece.begin(); frame != piece.end(); frame += Bands) {
        const float mean = std::accumulate(frame, frame + Bands, 0.f) / Bands;
        std::for_each(frame, frame + Bands, [&](float& value) { value -= 0.9f * mean; });
    }
    const float length = std::sqrt(std::inner_product(piece.begin(), piece.end(), piece.begin(), 1e-9f));
    for (float& value : piece)
        value /= length;
    return piece;
}

struct Pieces {
    int audible = 0;
    int recognised = 0;
};

Pieces compare(SoundSpan output, SoundSpan speech) {
    const std::vector<float> heard = spectrogram(output);
    const std::vector<float> spoken = spectrogram(speech);
    std::vector<std::vector<float>> known;
    for (size_t frame = 0; frame + PieceFrames <= spoken.size() / Bands; ++frame)
        known.push_back(movement(spoken, frame));

    Pieces pieces;
    for (size_t frame = 0; frame + PieceFrames <= heard.size() / Bands; frame += PieceFrames) {
        if (levelDb(output.subspan(frame * audio::FrameSamples, PieceFrames * audio::FrameSamples)) < AudibleDb)
            continue;
        ++pieces.audible;
        const std::vector<float> piece = movement(heard, frame);
        pieces.recognised += std::ranges::any_of(known, [&](const std::vector<float>& candidate) {
            return std::inner_product(piece.begin(), piece.end(), candidate.begin(), 0.f) > SameAbove;
        });
    }
    return pieces;
}

} // namespace

Sound speech(double seconds, int talker) {
    const Talker& who = Talkers[talker % std::size(Talkers)];
    const TempDir folder;
    const std::string path = folder / "speech.wav";
    outputOf(std::string("espeak-ng -a 70 -v ") + who.voice + " -w '" + path + "' '" + who.text + "'");
    const Sound once = readWav(path);
    if (once.empty())
        throw std::runtime_error("espeak-ng made no speech");
    Sound sound(static_cast<size_t>(seconds * audio::SampleRate));
    for (size_t i = 0; i < sound.size(); ++i)
        sound[i] = once[i % once.size()];
    return sound;
}

Sound tone(double hertz, double seconds, double amplitude) {
    Sound sound(static_cast<size_t>(seconds * audio::SampleRate));
    for (size_t i = 0; i < sound.size(); ++i)
        sound[i] = static_cast<int16_t>(amplitude * std::sin(2 * std::numbers::pi * hertz * i / audio::SampleRate));
    return sound;
}

void writeWav(const std::string& path, SoundSpan sound) {
    const auto writer = audio::writeWav(audio::openOutput(path));
    if (!writer || !writer->write(sound))
        throw std::runtime_error("can't write " + path);
}

Sound readWav(const std::string& path) {
    Sound sound;
    const auto reader = audio::readWav(audio::openInput(path));
    while (reader && reader->read(sound)) {
    }
    return sound;
}

double levelDb(SoundSpan sound) {
    const double energy = std::inner_product(sound.begin(), sound.end(), sound.begin(), 0.0);
    return energy == 0 ? -120 : 10 * std::log10(energy / sound.size() / (32768. * 32768.));
}

double loudestDb(SoundSpan sound) {
    constexpr size_t Window = 100 * audio::SamplesPerMs;
    double loudest = levelDb({});
    for (size_t at = 0; at + Window <= sound.size(); at += Window / 2)
        loudest = std::max(loudest, levelDb(sound.subspan(at, Window)));
    return loudest;
}

int audibleMs(SoundSpan sound, double leastDb, int pieceMs) {
    const size_t piece = size_t(pieceMs) * audio::SamplesPerMs;
    int audible = 0;
    for (; sound.size() >= piece; sound = sound.subspan(piece))
        audible += levelDb(sound.first(piece)) > leastDb ? pieceMs : 0;
    return audible;
}

double shareAt(SoundSpan sound, double hertz) {
    std::complex<double> sum;
    for (size_t i = 0; i < sound.size(); ++i)
        sum += double(sound[i]) * std::polar(1.0, 2 * std::numbers::pi * hertz * i / audio::SampleRate);
    const double energy = std::inner_product(sound.begin(), sound.end(), sound.begin(), 0.0);
    return energy == 0 ? 0 : 2 * std::norm(sum) / sound.size() / energy;
}

double likeness(SoundSpan output, SoundSpan speech) {
    const Pieces pieces = compare(output, speech);
    return pieces.audible == 0 ? 0 : double(pieces.recognised) / pieces.audible;
}

bool contains(SoundSpan output, SoundSpan speech) {
    // A long stretch of other speech has a few pieces that are alike by chance.
    const Pieces pieces = compare(output, speech);
    return pieces.recognised >= 4 + pieces.audible / 8;
}

int lagOf(SoundSpan output, SoundSpan input) {
    const size_t size = std::bit_ceil(output.size() + input.size());
    const audio::Fft fft(size);
    audio::Spectrum cross = fft.forward({output.begin(), output.end()});
    const audio::Spectrum original = fft.forward({input.begin(), input.end()});
    for (size_t bin = 0; bin < fft.bins(); ++bin)
        cross[bin] *= std::conj(original[bin]);
    const std::vector<float> correlation = fft.inverse(cross);
    const auto best = static_cast<size_t>(std::ranges::max_element(correlation) - correlation.begin());
    return best < output.size() ? int(best) : int(best) - int(size);
}

} // namespace support
