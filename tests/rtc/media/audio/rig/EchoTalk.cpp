#include "tests/rtc/media/audio/rig/EchoTalk.h"

#include <algorithm>

namespace support {
namespace {

using namespace qivmme::audio;

constexpr double PhraseSeconds = 1.4;
constexpr double PauseSeconds = 0.5;

constexpr size_t Window = 100 * SamplesPerMs;
/// For so long the near talker's own voice may ring on in the processor's filters.
constexpr size_t FadeOut = 10 * SamplesPerMs;
constexpr size_t Piece = 20 * SamplesPerMs;
/// Below this there is nothing of the near talker's in what is sent.
constexpr double SilentDb = -75;
/// The quiet ends of words don't count as heard pieces.
constexpr double BelowVoiceDb = 15;
constexpr double LostDb = 10;

std::span<int16_t> part(Sound& sound, double from, double to) {
    return std::span(sound).subspan(size_t(from * SampleRate), size_t((to - from) * SampleRate));
}

} // namespace

EchoTalk::EchoTalk(SoundSpan farVoice, SoundSpan nearVoice, const EchoRoom& room, std::span<const Turn> turns)
    : _played(size_t((turns.back().to + 1) * SampleRate)), _near(_played.size()) {
    for (const Turn& turn : turns)
        if (turn.who != Who::Near)
            std::ranges::copy(between(farVoice, turn.from, turn.to), part(_played, turn.from, turn.to).begin());
    _heard = room.echoOf(_played);
    for (const Turn& turn : turns) {
        if (turn.who == Who::Far)
            continue;
        const std::span<int16_t> near = part(_near, turn.from, turn.to);
        std::ranges::copy(between(nearVoice, turn.from, turn.to), near.begin());
        if (turn.who == Who::Near)
            continue;
        scale(near, factorOfDb(float(levelDb(between(_heard, turn.from, turn.to)) + turn.nearDb - levelDb(near))));
        for (double pause = turn.from + PhraseSeconds; pause + PauseSeconds < turn.to;
             pause += PhraseSeconds + PauseSeconds)
            std::ranges::fill(part(_near, pause, pause + PauseSeconds), 0);
    }
    mixInto(_heard, _near);
}

EchoTalk::Sent EchoTalk::sentThrough(MicrophoneProcessor& processor, MicrophoneProcessor& processorWithoutEcho) const {
    return {cancelEcho(processor, _played, _heard), cancelEcho(processorWithoutEcho, Sound(_near.size()), _near)};
}

double EchoTalk::Sent::echoDb(double from, double to) const {
    double loudest = levelDb({});
    for (auto at = size_t(from * SampleRate); at + FadeOut + Window <= size_t(to * SampleRate); at += FrameSamples)
        if (levelDb(SoundSpan(nearAlone).subspan(at, FadeOut + Window)) < SilentDb)
            loudest = std::max(loudest, levelDb(SoundSpan(sound).subspan(at + FadeOut, Window)));
    return loudest;
}

double EchoTalk::Sent::nearLossDb(double from, double to) const {
    return levelDb(between(nearAlone, from, to)) - levelDb(between(sound, from, to));
}

double EchoTalk::Sent::nearLostPercent(double from, double to) const {
    const double audibleDb = levelDb(between(nearAlone, from, to)) - BelowVoiceDb;
    int audible = 0;
    int lost = 0;
    for (auto at = size_t(from * SampleRate); at + Piece <= size_t(to * SampleRate); at += Piece) {
        const double aloneDb = levelDb(SoundSpan(nearAlone).subspan(at, Piece));
        audible += aloneDb > audibleDb;
        lost += aloneDb > audibleDb && levelDb(SoundSpan(sound).subspan(at, Piece)) < aloneDb - LostDb;
    }
    return audible == 0 ? 0 : 100. * lost / audible;
}

} // namespace support
