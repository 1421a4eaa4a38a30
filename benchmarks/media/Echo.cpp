// The echo canceller, in simulated rooms and in simulated time, so each run gives the same figures. What nobody hears
// has the goal `AudibleEchoDb`. Otherwise a goal is what is reached, rounded up: a miss then means that something got
// worse.
#include "benchmarks/media/Measures.h"
#include "benchmarks/support/Report.h"
#include "tests/rtc/media/audio/rig/EchoScene.h"
#include "tests/rtc/media/audio/rig/EchoTalk.h"

#include <algorithm>
#include <ctime>
#include <functional>
#include <future>
#include <random>

namespace {

using namespace qivmme;
using namespace support;

constexpr size_t Second = audio::SampleRate;

struct EchoResult {
    double after5sDb = 1000;
    double settledDb = 1000;
    double nearChangeDb = 0;
};

/// The worst of each over several delays. From the 30th second on the near end speaks too.
EchoResult cancelInRooms(double driftPpm) {
    const Sound played = speech(40);
    Sound near(30 * Second);
    audio::append(near, speech(10, 1));
    EchoResult worst;
    for (const int delayMs : {40, 100, 250, 500}) {
        Sound heard = EchoRoom{delayMs, driftPpm}.echoOf(played);
        audio::mixInto(heard, near);
        audio::MicrophoneProcessor processor;
        const Sound left = cancelEcho(processor, played, heard);
        const auto below = [&](SoundSpan original, double from, double to) {
            return levelDb(between(original, from, to)) - levelDb(between(left, from, to));
        };
        worst.after5sDb = std::min(worst.after5sDb, below(heard, 5, 10));
        worst.settledDb = std::min(worst.settledDb, below(heard, 20, 30));
        worst.nearChangeDb = std::max(worst.nearChangeDb, std::abs(below(near, 30, 40)));
    }
    return worst;
}

constexpr double EchoDb = -12;
constexpr double AudibleEchoDb = -55;

/// The microphone as a meeting has it, with noise reduction.
audio::MicrophoneProcessor meetingProcessor(std::optional<AgcMode> gain) {
    audio::MicrophoneProcessor processor;
    processor.settings().initialSuppression = 2;
    processor.settings().enhancer.setNoiseReduction(true, NsLevel::High);
    if (gain)
        processor.settings().enhancer.setGainControl(true, *gain);
    return processor;
}

/// Speech as loud as it mostly is in a meeting.
Sound voice(double seconds, int talker) {
    constexpr double SpeechDb = -26;
    Sound sound = speech(seconds, talker);
    audio::scale(sound, audio::factorOfDb(float(SpeechDb - levelDb(sound))));
    return sound;
}

/// One figure of a talk, which is worse the greater it is.
struct Figure {
    /// One that ends in "lost" is a percentage.
    std::string name;
    double most;
    double value;
};

/// Runs the same talk side by side in several rooms, with talkers of their own, and reports the worst of each figure.
void reportWorst(const std::string& name, EchoRoom room, std::span<const EchoTalk::Turn> turns,
                 std::optional<AgcMode> gain, const std::function<std::vector<Figure>(const EchoTalk::Sent&)>& judge) {
    struct Place {
        int delayMs;
        int ringsMs;
        double driftPpm;
    };
    std::vector<std::future<std::vector<Figure>>> rooms;
    int talker = 0;
    for (const Place& place : {Place{90, 200, 0}, Place{60, 400, 0}, Place{150, 700, 0}, Place{250, 300, 40}}) {
        room.delayMs = place.delayMs;
        room.ringsMs = place.ringsMs;
        room.driftPpm = place.driftPpm;
        rooms.push_back(std::async(std::launch::async, [=] {
            const double length = turns.back().to;
            const EchoTalk talk(voice(length, talker), voice(length, talker + 1), room, turns);
            audio::MicrophoneProcessor processor = meetingProcessor(gain);
            audio::MicrophoneProcessor processorWithoutEcho = meetingProcessor(gain);
            return judge(talk.sentThrough(processor, processorWithoutEcho));
        }));
        ++talker;
    }
    std::vector<Figure> worst = rooms.front().get();
    for (size_t other = 1; other < rooms.size(); ++other) {
        const std::vector<Figure> figures = rooms[other].get();
        for (size_t i = 0; i < worst.size(); ++i)
            worst[i].value = std::max(worst[i].value, figures[i].value);
    }
    for (const Figure& figure : worst)
        bench::report(name + '.' + figure.name, figure.value,
                      figure.name.ends_with("lost")   ? "%"
                      : figure.name.ends_with("loss") ? "dB"
                                                      : "dBFS",
                      bench::atMost(figure.most));
}

using enum EchoTalk::Who;

/// What is only reached with some speakers.
struct TalkGoals {
    double firstWordsDb = AudibleEchoDb;
    /// In the second after the speaker's loudness has changed.
    double afterChangeDb = AudibleEchoDb;
    double betweenWordsDb = AudibleEchoDb;
    /// Of a near talker who is 10 dB quieter than the echo, in percent.
    double quietNearLost = 8;
};

/// The far end speaks, then the near end, then both, and so once more after the speaker's loudness has changed. In the
/// last turn of both the near talker is 10 dB quieter than the echo.
void reportTalk(const std::string& name, const EchoRoom& room, const TalkGoals& goals,
                std::optional<AgcMode> gain = {}) {
    constexpr EchoTalk::Turn Turns[] = {{1, 11, Far},   {12, 15, Near},      {16, 26, Both}, {27, 38, Far},
                                        {39, 49, Both}, {50, 60, Both, -10}, {61, 64, Far},  {65, 68, Near}};
    reportWorst(name, room, Turns, gain, [&](const EchoTalk::Sent& sent) -> std::vector<Figure> {
        return {
            {"echo.first_words", goals.firstWordsDb, sent.echoDb(1, 6)},
            {"echo.later", AudibleEchoDb,
             std::max({sent.echoDb(6, 12), sent.echoDb(27, 32), sent.echoDb(33, 39), sent.echoDb(61, 65)})},
            {"echo.after_change", goals.afterChangeDb, sent.echoDb(32, 33)},
            {"echo.between_words", goals.betweenWordsDb,
             std::max({sent.echoDb(16, 26), sent.echoDb(39, 49), sent.echoDb(50, 60)})},
            {"near_loss", 1.5,
             std::max({sent.nearLossDb(12, 15), sent.nearLossDb(16, 26), sent.nearLossDb(39, 49),
                       sent.nearLossDb(50, 60), sent.nearLossDb(65, 68)})},
            {"near_lost", 5,
             std::max({sent.nearLostPercent(12, 15), sent.nearLostPercent(16, 26), sent.nearLostPercent(39, 49),
                       sent.nearLostPercent(65, 68)})},
            {"quiet_near_lost", goals.quietNearLost, sent.nearLostPercent(50, 60)},
        };
    });
}

/// What the far end hears of itself after the phone has been moved once.
struct Move {
    /// The loudest 100 ms from the fifth second of its speech on.
    double laterDb = 0;
    /// Before that: for how long it hears more than a trace, and how loud that is at most.
    double scrapSeconds = 0;
    double scrapDb = 0;
};

constexpr int SecondsBetweenMoves = 30;

/// The far end speaks in phrases with pauses between them. The first half minute is for learning the room.
std::vector<Move> moveWhileFarTalks(unsigned talk, unsigned moves, EchoRoom room) {
    constexpr size_t Stretch = SecondsBetweenMoves * Second;
    std::mt19937 random(talk);
    const auto seconds = [&](double least, double most) {
        return size_t(std::uniform_real_distribution(least, most)(random) * Second);
    };
    const Sound speaker = voice(25, int(talk));
    Sound played;
    while (played.size() < (moves + 1) * Stretch) {
        const size_t phrase = seconds(0.5, 5);
        audio::append(played, SoundSpan(speaker).subspan(seconds(0, 20), phrase));
        played.resize(played.size() + seconds(0.2, 2.5));
    }

    audio::MicrophoneProcessor processor;
    std::vector<Move> heard;
    for (unsigned place = 0; place <= moves; ++place) {
        // What is said right before a move still rings after it, now in the new place.
        const size_t begin = place * Stretch;
        const size_t ringing = place > 0 ? Second : 0;
        room.place = 1 + talk * (moves + 1) + place;
        const Sound echo = room.echoOf(SoundSpan(played).subspan(begin - ringing, ringing + Stretch));
        const SoundSpan spoken = SoundSpan(played).subspan(begin, Stretch);
        const Sound sent = cancelEcho(processor, spoken, SoundSpan(echo).subspan(ringing));
        if (place == 0)
            continue;
        constexpr double SpokenDb = -50;
        size_t fifthSecond = 0;
        for (size_t speech = 0; speech < 4 * Second && fifthSecond < Stretch; fifthSecond += audio::FrameSamples)
            speech += levelDb(spoken.subspan(fifthSecond, audio::FrameSamples)) > SpokenDb ? audio::FrameSamples : 0;
        Move& move = heard.emplace_back();
        move.laterDb = loudestDb(SoundSpan(sent).subspan(fifthSecond));
        move.scrapDb = loudestDb(SoundSpan(sent).first(fifthSecond));
        move.scrapSeconds = audibleMs(SoundSpan(sent).first(fifthSecond), AudibleEchoDb) / 1000.;
    }
    return heard;
}

/// The loudest 100 ms of what the far end hears of itself beyond the room's noise, from the tenth second on after an
/// echo that the noise had covered has become loud: because a headset was pulled out, or by eight presses of the volume
/// key.
double revealedEchoDb(double noiseDb, double coveredDb, bool byKey, EchoRoom room, int talker) {
    constexpr double ChangedAt = 12;
    constexpr double Length = 32;
    constexpr double LoudDb = -8;
    constexpr int Presses = 8;
    const Sound played = voice(Length, talker);
    room.echoDb = coveredDb;
    if (byKey)
        for (int press = 1; press <= Presses; ++press)
            room.loudness.push_back({ChangedAt + 0.3 * press, (LoudDb - coveredDb) * press / Presses});
    Sound heard = room.echoOf(played);
    if (!byKey) {
        room.place = 1;
        room.echoDb = LoudDb;
        std::ranges::copy(between(room.echoOf(played), ChangedAt, Length),
                          heard.begin() + ptrdiff_t(ChangedAt * Second));
    }
    std::mt19937 random;
    std::normal_distribution<float> sample(0, 32768 * audio::factorOfDb(float(noiseDb)));
    Sound noise(heard.size());
    std::ranges::generate(noise, [&] { return audio::toSample(sample(random)); });
    audio::mixInto(heard, noise);

    audio::MicrophoneProcessor processor;
    const Sound sent = cancelEcho(processor, played, heard);
    constexpr size_t Window = Second / 10;
    const auto powerAt = [](SoundSpan sound, size_t at) {
        return std::pow(10, levelDb(sound.subspan(at, Window)) / 10);
    };
    double loudest = std::pow(10, levelDb({}) / 10);
    for (auto at = size_t((ChangedAt + 10) * Second); at + Window <= sent.size(); at += audio::FrameSamples)
        loudest = std::max(loudest, powerAt(sent, at) - powerAt(noise, at));
    return 10 * std::log10(loudest);
}

/// The processor time for each 10 ms, over a talk in which the echo is looked for and then removed.
double costMs() {
    const Sound played = speech(40);
    const Sound heard = EchoRoom{.delayMs = 150, .driftPpm = 20, .echoDb = EchoDb, .ringsMs = 400}.echoOf(played);
    audio::MicrophoneProcessor processor;
    const std::clock_t start = std::clock();
    cancelEcho(processor, played, heard);
    return 1e3 * double(std::clock() - start) / CLOCKS_PER_SEC / (double(played.size()) / audio::FrameSamples);
}

} // namespace

void measureEcho() {
    const EchoResult still = cancelInRooms(0);
    const EchoResult drifting = cancelInRooms(100);
    bench::report("media.echo.after_5s", still.after5sDb, "dB", bench::atLeast(50));
    bench::report("media.echo.settled", still.settledDb, "dB", bench::atLeast(50));
    bench::report("media.echo.with_drift", drifting.settledDb, "dB", bench::atLeast(50));
    bench::report("media.echo.near_change", std::max(still.nearChangeDb, drifting.nearChangeDb), "dB",
                  bench::atMost(1));
    bench::report("media.echo.cost", costMs(), "ms", bench::atMost(0.5));
}

/// The worst over several talkers and rooms.
void measureTalk() {
    const EchoRoom rooms[] = {
        {60, 0, EchoDb, 0}, {100, 0, EchoDb, 150}, {250, 40, EchoDb, 60}, {30, -60, EchoDb, 200}, {400, 0, EchoDb, 100},
    };
    EchoScene::Figures worst;
    int talker = 0;
    for (const EchoRoom& room : rooms) {
        const EchoScene scene(speech(65, talker), speech(33, talker + 1), room);
        ++talker;
        audio::MicrophoneProcessor processor = meetingProcessor(AgcMode::Fixed);
        audio::MicrophoneProcessor processorWithoutEcho = meetingProcessor(AgcMode::Fixed);
        worst.include(EchoScene::judge(scene.sentThrough(processor),
                                       cancelEcho(processorWithoutEcho, Sound(scene.near().size()), scene.near())));
    }
    bench::report("media.talk.echo.first_words", worst.firstWordsDb, "dBFS", bench::atMost(AudibleEchoDb));
    bench::report("media.talk.echo.settled", worst.settledDb, "dBFS", bench::atMost(AudibleEchoDb));
    bench::report("media.talk.echo.after_pause", worst.afterPauseDb, "dBFS", bench::atMost(AudibleEchoDb));
    bench::report("media.talk.echo.after_jump", worst.afterJumpDb, "dBFS", bench::atMost(AudibleEchoDb));
    bench::report("media.talk.echo.after_restart", worst.afterRestartDb, "dBFS", bench::atMost(AudibleEchoDb));
    bench::report("media.talk.near_loss", worst.nearLossDb, "dB", bench::atMost(1));
    bench::report("media.talk.both_loss", worst.bothTalkLossDb, "dB", bench::atMost(1));
}

void measureLoudness() {
    struct Case {
        int db;
        TalkGoals goals;
    };
    constexpr double ChangedAt = 32;
    for (const auto& [db, goals] :
         {Case{6, {.afterChangeDb = -48}}, Case{9, {.afterChangeDb = -43}}, Case{12, {.afterChangeDb = -39}}})
        reportTalk("media.louder" + std::to_string(db), {.echoDb = EchoDb, .loudness = {{ChangedAt, double(db)}}},
                   goals);
    for (const auto& [db, goals] :
         {Case{6, {.afterChangeDb = -52, .quietNearLost = 16}}, Case{9, {.afterChangeDb = -50, .quietNearLost = 18}},
          Case{12, {.afterChangeDb = -50, .quietNearLost = 21}}})
        reportTalk("media.quieter" + std::to_string(db), {.echoDb = EchoDb, .loudness = {{ChangedAt, double(-db)}}},
                   goals);
    // A speaker that is louder than what it plays.
    for (const auto& [db, goals] :
         {Case{3, {.betweenWordsDb = -52}}, Case{6, {.firstWordsDb = -53, .betweenWordsDb = -49}},
          Case{9, {.firstWordsDb = -50, .betweenWordsDb = -43}}})
        reportTalk("media.above" + std::to_string(db), {.echoDb = double(db)}, goals);
}

void measureClipping() {
    constexpr double DistortionDb = -13;
    constexpr TalkGoals Goals{.quietNearLost = 13};
    const EchoRoom room{.echoDb = EchoDb, .distortionDb = DistortionDb};
    reportTalk("media.clipping", room, Goals);
    reportTalk("media.clipping_with_gain", room, Goals, AgcMode::Digital);
}

/// They are plugged in while both speak, and pulled out in the middle of the far end's words.
void measureHeadphones() {
    constexpr EchoTalk::Turn Turns[] = {{1, 11, Far}, {12, 40, Both}, {41, 53, Far}, {54, 60, Both}, {61, 64, Far}};
    const EchoRoom room{.echoDb = EchoDb, .loudness = {{20, EchoRoom::Loudness::Unplugged}, {45, 0}}};
    reportWorst("media.headphones", room, Turns, {}, [](const EchoTalk::Sent& sent) -> std::vector<Figure> {
        return {
            {"plugged.echo", AudibleEchoDb, std::max(sent.echoDb(23, 40), sent.echoDb(41, 45))},
            {"plugged.near_lost", 14, sent.nearLostPercent(20, 25)},
            {"plugged.later_near_lost", 0, sent.nearLostPercent(25, 40)},
            {"pulled.echo", AudibleEchoDb, std::max(sent.echoDb(46, 54), sent.echoDb(61, 65))},
            {"pulled.near_lost", 5, sent.nearLostPercent(54, 60)},
        };
    });
}

/// Who talks from the far end's first word on is told from the echo only once that has been found.
void measureBothAtOnce() {
    constexpr EchoTalk::Turn Turns[] = {{1, 21, Both}};
    reportWorst("media.both_at_once", {.echoDb = EchoDb}, Turns, {},
                [](const EchoTalk::Sent& sent) -> std::vector<Figure> {
                    return {
                        {"echo", -53, sent.echoDb(5, 21)},
                        {"second_2_to_5.near_lost", 33, sent.nearLostPercent(2, 5)},
                        {"later.near_lost", 5, sent.nearLostPercent(5, 21)},
                    };
                });
}

/// The echo's delay jumps every three seconds while both speak.
void measureJumps() {
    constexpr EchoTalk::Turn Turns[] = {{1, 11, Far}, {12, 100, Both}};
    EchoRoom room{.echoDb = EchoDb};
    std::mt19937 random;
    for (int at = 14; at < 98; at += 3)
        room.jumps.push_back({double(at), int(random() % 40), int(100 + random() % 100)});
    reportWorst("media.jumps", room, Turns, {}, [](const EchoTalk::Sent& sent) -> std::vector<Figure> {
        return {{"echo", -34, sent.echoDb(14, 100)}, {"near_lost", 7, sent.nearLostPercent(14, 100)}};
    });
}

/// After each move the direct sound comes as before, and the reflections are others.
void measureMoves() {
    constexpr unsigned Talks = 30;
    constexpr unsigned MovesInTalk = 10;
    const EchoRoom rooms[] = {
        {90, 0, EchoDb, 200}, {60, 0, EchoDb, 400}, {150, 0, EchoDb, 700}, {250, 40, EchoDb, 300}};
    std::vector<std::future<std::vector<Move>>> talks;
    for (unsigned talk = 0; talk < Talks; ++talk)
        talks.push_back(std::async(std::launch::async, moveWhileFarTalks, talk, MovesInTalk, rooms[talk % 4]));
    int heardLater = 0;
    std::vector<double> scraps;
    double loudestDb = levelDb({});
    for (auto& talk : talks)
        for (const Move& move : talk.get()) {
            heardLater += move.laterDb > AudibleEchoDb;
            if (move.scrapDb > AudibleEchoDb)
                scraps.push_back(move.scrapSeconds);
            loudestDb = std::max(loudestDb, move.scrapDb);
        }
    bench::report("media.moves.heard_from_5th_second", heardLater, "moves", bench::atMost(0));
    bench::report("media.moves.scraps", double(scraps.size()), "moves", bench::atMost(50));
    if (scraps.empty())
        return;
    bench::report("media.moves.scrap_p50", bench::percentile(scraps, 0.5), "s", bench::atMost(0.2));
    bench::report("media.moves.scrap_p95", bench::percentile(scraps, 0.95), "s", bench::atMost(0.4));
    bench::report("media.moves.scrap_loudest", loudestDb, "dBFS", bench::atMost(-34));
}

/// The path was learnt, if at all, from an echo that could hardly be heard.
void measureRevealed() {
    constexpr double MostDb = -50;
    const EchoRoom rooms[] = {
        {.delayMs = 90, .ringsMs = 200}, {.delayMs = 60, .ringsMs = 400}, {.delayMs = 180, .ringsMs = 0}};
    for (const bool byKey : {false, true})
        for (const int noiseDb : {-45, -50, -55}) {
            std::vector<std::future<double>> echoes;
            for (const int coveredDb : {-25, -30, -35, -40})
                for (int talker = 0; const EchoRoom& room : rooms)
                    echoes.push_back(
                        std::async(std::launch::async, revealedEchoDb, noiseDb, coveredDb, byKey, room, talker++));
            double loudestDb = levelDb({});
            for (std::future<double>& echo : echoes)
                loudestDb = std::max(loudestDb, echo.get());
            bench::report("media.revealed." + std::string(byKey ? "turned_up" : "headset_pulled") + ".noise" +
                              std::to_string(-noiseDb),
                          loudestDb, "dBFS", bench::atMost(MostDb));
        }
}
