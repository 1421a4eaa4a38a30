#include "tests/rtc/media/audio/rig/EchoScene.h"

#include <algorithm>

namespace support {
namespace {

using namespace qivmme::audio;

enum class Who { Far, Near, Both };

struct Turn {
    double from;
    double to;
    Who who;
    double EchoScene::Figures::*figure;
};

using Figures = EchoScene::Figures;

constexpr Turn Turns[] = {
    {1, 6, Who::Far, &Figures::firstWordsDb},      {6, 9, Who::Far, &Figures::settledDb},
    {10, 14, Who::Near, &Figures::nearLossDb},     {15, 18, Who::Far, &Figures::afterPauseDb},
    {20, 23, Who::Far, &Figures::afterPauseDb},    {24, 27, Who::Near, &Figures::nearLossDb},
    {28, 36, Who::Far, &Figures::afterJumpDb},     {39, 42, Who::Far, &Figures::afterPauseDb},
    {43, 50, Who::Far, &Figures::afterJumpDb},     {51, 59, Who::Both, &Figures::bothTalkLossDb},
    {60, 63, Who::Far, &Figures::afterPauseDb},    {64, 67, Who::Near, &Figures::nearLossDb},
    {67, 72, Who::Both, &Figures::bothTalkLossDb}, {73, 76, Who::Far, &Figures::afterPauseDb},
    {77, 86, Who::Far, &Figures::afterRestartDb},  {87, 90, Who::Near, &Figures::nearLossDb},
};
constexpr double Length = 91;

/// How the delay differs from the first.
constexpr EchoRoom::Jump Jumps[] = {
    {19, 38, 38}, {30, 70, 108}, {33, 0, 83}, {37.5, 700, 20}, {45, 500, 55}, {54, 9, 64}, {78, 4000, 90},
};
/// After the last of them the engine learns that the speaker has been opened anew.
constexpr double Reopened = 82;

/// One turn after the other, each going on where the last one stopped.
Sound voiceOf(Who who, SoundSpan voice) {
    Sound sound(size_t(Length * SampleRate));
    double spoken = 0;
    for (const Turn& turn : Turns) {
        if (turn.who != who && turn.who != Who::Both)
            continue;
        const double length = turn.to - turn.from;
        std::ranges::copy(between(voice, spoken, spoken + length), sound.begin() + ptrdiff_t(turn.from * SampleRate));
        spoken += length;
    }
    return sound;
}

} // namespace

void EchoScene::Figures::include(const Figures& other) {
    for (const auto figure :
         {&Figures::firstWordsDb, &Figures::settledDb, &Figures::afterPauseDb, &Figures::afterJumpDb,
          &Figures::afterRestartDb, &Figures::nearLossDb, &Figures::bothTalkLossDb})
        this->*figure = std::max(this->*figure, other.*figure);
}

EchoScene::EchoScene(SoundSpan farVoice, SoundSpan nearVoice, EchoRoom room)
    : _played(voiceOf(Who::Far, farVoice)), _near(voiceOf(Who::Near, nearVoice)) {
    room.jumps.assign(std::begin(Jumps), std::end(Jumps));
    for (EchoRoom::Jump& jump : room.jumps)
        jump.delayMs += room.delayMs;
    _heard = room.echoOf(_played);
    mixInto(_heard, _near);
}

Sound EchoScene::sentThrough(MicrophoneProcessor& processor) const {
    const auto part = [&](double from, double to) {
        return cancelEcho(processor, between(_played, from, to), between(_heard, from, to));
    };
    Sound sent = part(0, Reopened);
    processor.expectEchoToMove();
    append(sent, part(Reopened, Length));
    return sent;
}

EchoScene::Figures EchoScene::judge(SoundSpan left, SoundSpan nearAlone) {
    // The echo and its ringing come after what was played.
    constexpr double Lateness = 0.8;
    Figures figures;
    for (const Turn& turn : Turns) {
        double& figure = figures.*turn.figure;
        if (turn.who == Who::Far)
            figure = std::max(figure, loudestDb(between(left, turn.from, turn.to + Lateness)));
        else
            figure = std::max(figure, levelDb(between(nearAlone, turn.from, turn.to)) -
                                          levelDb(between(left, turn.from, turn.to)));
    }
    return figures;
}

} // namespace support
