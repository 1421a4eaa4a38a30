#include "benchmarks/meeting/Meeting.h"

#include "rtc/sessions/names/MtcConfNames.h"
#include "rtc/sessions/names/MtcLoginNames.h"

#include <algorithm>
#include <thread>

using rtc::Json;

namespace {

constexpr double VoiceSeconds = 18;
constexpr std::chrono::seconds ReadingInterval{2};
constexpr double PatienceMs = 60'000;

} // namespace

Person::Person(const Options& options, support::Sound ownVoice)
    : MemberProcess(options), name(options.name), voice(std::move(ownVoice)) {
    run("login " + name + " secret");
    await(MtcLoginOkNotification);
}

Meeting::Meeting(const peers::LinkFaults& faults, const Settings& hostSettings)
    : host(logIn("host", 0, hostSettings)), guest(logInGuest(faults)) {
    host.run("create");
    _uri = host.await(MtcConfCreateOkNotification)[MtcConfUriKey].asString();
    host.run("join " + _uri);
    host.await(MtcConfJoinOkNotification);
}

Person Meeting::logInGuest(const peers::LinkFaults& faults) {
    link.setFaults(faults);
    return logIn("guest", 1, {{"rtc.host_maps", link.hostMaps()}});
}

Person Meeting::logIn(const std::string& name, int talker, const Settings& settings) {
    const support::Sound voice = support::speech(VoiceSeconds, talker);
    const std::string voiceFile = _folder / (name + ".wav");
    support::writeWav(voiceFile, voice);
    return {{name, _folder / name, _cloud.serverAddress().str(), voiceFile, settings}, voice};
}

void Meeting::enter() {
    guest.run("join " + _uri);
    guest.await(MtcConfJoinOkNotification);
}

double Meeting::enterUntilPictures() {
    takeImpressions();
    const double joinMs = steadyMs();
    enter();
    std::array<double, 2> firstMs{};
    while (std::ranges::count(firstMs, 0) > 0) {
        if (steadyMs() - joinMs > PatienceMs)
            throw std::runtime_error("no picture comes");
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        const Impressions both = takeImpressions();
        for (size_t index = 0; index < both.size(); ++index)
            if (firstMs[index] == 0 && !both[index].pictures.empty())
                firstMs[index] = both[index].pictures.front().shownMs;
    }
    return std::ranges::max(firstMs) - joinMs;
}

void Meeting::leave() {
    guest.run("leave");
    guest.await(MtcConfDidLeaveNotification);
    host.await(MtcConfLeavedNotification);
}

Meeting::Impressions Meeting::takeImpressions(bool withSound) {
    const std::array people{&host, &guest};
    Impressions impressions;
    for (size_t index = 0; index < people.size(); ++index) {
        const std::string soundFile = withSound ? _folder / "heard.wav" : "";
        const double timeMs = steadyMs();
        const Json report = people[index]->run("report " + soundFile);
        const Json& sees = report["sees"][people[1 - index]->name];
        const Json& hears = report["hears"];
        const Counts counts{timeMs, hears["packets"].asInt(), hears["concealedMs"].asInt()};
        const Counts last = std::exchange(_lastCounts[index], counts);

        Impression& impression = impressions[index];
        impression.fromMs = last.timeMs;
        impression.toMs = timeMs;
        for (const Json& picture : sees["shown"].items())
            impression.pictures.push_back({picture.items()[0].asDouble(), picture.items()[1].asDouble()});
        impression.width = sees["width"].asInt();
        if (withSound)
            impression.sound = support::readWav(soundFile);
        impression.soundStartMs = hears["startMs"].asDouble();
        impression.soundPackets = counts.soundPackets - last.soundPackets;
        impression.concealedMs = counts.concealedMs - last.concealedMs;
        impressions[1 - index].voiceStartMs = report["voiceStartMs"].asDouble();
    }
    return impressions;
}

Meeting::Impressions Meeting::watch(std::chrono::milliseconds duration, bool withSound) {
    takeImpressions();
    letRun(duration);
    return takeImpressions(withSound);
}

// A member whose notifications nobody reads would block in printing them.
void Meeting::letRun(std::chrono::milliseconds duration) {
    const auto end = std::chrono::steady_clock::now() + duration;
    for (auto next = end - duration + ReadingInterval; next < end; next += ReadingInterval) {
        std::this_thread::sleep_until(next);
        host.run("");
        guest.run("");
    }
    std::this_thread::sleep_until(end);
}
