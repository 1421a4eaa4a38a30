#include "benchmarks/meeting/Echo.h"

#include "benchmarks/meeting/Meeting.h"
#include "benchmarks/support/Report.h"
#include "tests/support/Eventually.h"
#include "tests/support/sound/server/SoundServer.h"

#include <algorithm>

using namespace std::chrono_literals;
using support::Program;
using support::Sound;
using support::SoundSpan;

namespace {

constexpr auto Phrase = 5s;
/// The last words and their echo are under way for a while.
constexpr auto Pause = 1500ms;
/// When a player starts, the sound server may drop some of everybody's sound. So that is before anybody speaks.
constexpr auto PlayerStart = 1s;
constexpr size_t PhraseSamples = Phrase.count() * qivmme::audio::SampleRate;
constexpr int Rounds = 3;

/// For how long there is anything to hear.
double audibleMs(SoundSpan sound) {
    constexpr double AudibleDb = -50;
    return support::audibleMs(sound, AudibleDb, 20);
}

/// The host's room, in which a near talker sits, and the guest who meets him.
class EchoingRoom {
public:
    struct Heard {
        Sound byMicrophone;
        Sound byGuest;
    };

    EchoingRoom() {
        support::SoundServer::confineTo(_folder.path());
        startSoundServer();
        _meeting.emplace(peers::LinkFaults{}, Meeting::Settings{{"member.sound", "system"}});
        _meeting->guest.run("say");
        _meeting->enter();
        _meeting->watch(5s);
    }

    /// While the two speak at once, each for the length of a phrase, and in the pause that follows.
    Heard listen(SoundSpan guestSays, SoundSpan nearTalkerSays) {
        const std::string recording = _folder / "microphone.wav";
        Program recorder("parecord --rate=16000 --channels=1 '" + recording + "'");
        Sound near(PlayerStart.count() * qivmme::audio::SampleRate);
        qivmme::audio::append(near, nearTalkerSays);
        support::writeWav(_folder / "near.wav", near);
        const Program nearTalker("paplay '" + _folder / "near.wav" + "'");
        _meeting->letRun(PlayerStart);
        letGuestSay(guestSays);
        _meeting->letRun(Phrase + Pause);
        recorder.interrupt();
        if (!support::eventually([&] { return recorder.exitCode().has_value(); }))
            throw std::runtime_error("parecord doesn't end");
        return {support::readWav(recording), _meeting->takeImpressions(/*withSound=*/true)[1].sound};
    }

    /// In the middle of these words. What the guest hears of it belongs to what is listened to next.
    void restartSoundServer(SoundSpan guestSays) {
        letGuestSay(guestSays);
        _meeting->letRun(Phrase / 2);
        _soundServer.reset();
        startSoundServer();
    }

private:
    void startSoundServer() {
        _soundServer.emplace(_folder.path());
        support::outputOf("pactl set-source-volume microphone -12dB");
    }

    void letGuestSay(SoundSpan words) {
        support::writeWav(_folder / "guest.wav", words);
        _meeting->guest.run("say " + _folder / "guest.wav");
    }

    const support::TempDir _folder;
    std::optional<support::SoundServer> _soundServer;
    std::optional<Meeting> _meeting;
};

} // namespace

void measureEcho() {
    EchoingRoom room;
    const Sound silence(PhraseSamples);
    const Sound near = support::speech(Phrase.count(), 2);
    const Sound guestsTalk = support::speech((4 * Rounds + 1) * Phrase.count(), 1);
    SoundSpan unsaid = guestsTalk;
    const auto nextPhrase = [&] {
        const SoundSpan phrase = unsaid.first(PhraseSamples);
        unsaid = unsaid.subspan(PhraseSamples);
        return phrase;
    };
    const auto listenForEcho = [&] {
        const SoundSpan words = nextPhrase();
        const auto [byMicrophone, byGuest] = room.listen(words, silence);
        // In a silent room any canceller is perfect.
        if (!support::contains(byMicrophone, words))
            throw std::runtime_error("the host's microphone doesn't hear the guest");
        return byGuest;
    };

    const Sound nearAlone = room.listen(silence, near).byGuest;
    if (!support::contains(nearAlone, near))
        throw std::runtime_error("the guest doesn't hear the near talker");
    bench::report("meeting.echo.first_words", support::loudestDb(listenForEcho()), "dBFS", bench::atMost(-45));

    double echoMs = 0;
    double nearChangeDb = 0;
    double saidMs = 0;
    double heardMs = 0;
    for (int round = 0; round < Rounds; ++round) {
        echoMs += audibleMs(listenForEcho());
        for (const SoundSpan guestSays : {SoundSpan(silence), nextPhrase()}) {
            const Sound heard = room.listen(guestSays, near).byGuest;
            nearChangeDb = std::max(nearChangeDb, std::abs(support::levelDb(heard) - support::levelDb(nearAlone)));
            saidMs += audibleMs(nearAlone);
            heardMs += std::min(audibleMs(heard), audibleMs(nearAlone));
        }
        room.restartSoundServer(nextPhrase());
        echoMs += audibleMs(listenForEcho());
    }
    bench::report("meeting.echo.later", echoMs, "ms", bench::atMost(200));
    bench::report("meeting.echo.near_voice", nearChangeDb, "dB", bench::atMost(3));
    bench::report("meeting.echo.near_missing", 100 * (1 - heardMs / saidMs), "%", bench::atMost(10));
}
