#include "tests/app/road/Phone.h"

#include "tests/support/Eventually.h"

#include <csignal>
#include <thread>

namespace road {
namespace {

using namespace std::chrono_literals;
using support::Sound;

constexpr auto ServiceHost = "127.0.0.1";
constexpr size_t Second = qivmme::audio::SampleRate;
constexpr double SilenceDb = -55;
/// How long a view keeps its last picture.
constexpr auto PictureLifetime = 3s;

support::SoundSpan lastSeconds(const Sound& sound, size_t seconds) {
    return support::SoundSpan(sound).last(std::min(sound.size(), seconds * Second));
}

std::vector<Common::Endpoint> serversOf(const FarSide& farSide) {
    std::vector<Common::Endpoint> servers = farSide.cloud.addresses();
    for (const int port : {farSide.service.baseUrl().port(), int(farSide.roomSocket.port())})
        servers.push_back({.protocol = "tcp", .host = ServiceHost, .port = port, .options = {}});
    return servers;
}

} // namespace

Phone::Phone(const FarSide& farSide, std::string name, int talker)
    : _name(std::move(name)), _speech(support::speech(10, talker)), _link(serversOf(farSide)) {
    QUrl service = farSide.service.baseUrl();
    service.setHost(QString::fromStdString(_link.standInFor(ServiceHost)));
    support::writeWav(_sounds / "microphone.wav", _speech);
    _options = {.name = _name,
                .folder = home(),
                .server = farSide.cloud.serverAddress().str(),
                .settings = {{"rtc.host_maps", _link.hostMaps()},
                             {"api.base_url", service.toString().toStdString()},
                             {"social.clients_url", farSide.service.socialUrl().toString().toStdString()},
                             {"room.port", std::to_string(farSide.roomSocket.port())},
                             {"media.microphone", "file:" + _sounds / "microphone.wav"},
                             {"media.speaker", "file:" + _sounds / "speaker.wav"}},
                .program = PHONE_PROGRAM};
    start();
}

void Phone::start() {
    _process.emplace(_options);
}

bool Phone::quit() {
    return _process->finish();
}

void Phone::kill() {
    ::kill(_process->pid(), SIGKILL);
    _process.reset();
}

rtc::Json Phone::order(rtc::Json::Array words) {
    const std::string line = rtc::Json::array(std::move(words)).print();
    rtc::Json answer;
    try {
        answer = _process->run(line);
    } catch (const std::runtime_error&) {
        answer.set("error", "the app has ended, or hangs");
    }
    if (const rtc::Json* error = answer.find("error"))
        throw std::runtime_error(_name + ", at " + line + ": " + error->asString());
    return answer["result"];
}

void Phone::choose(const std::string& target, const std::vector<std::string>& rows) {
    tap(target);
    for (const std::string& row : rows)
        order({"pick", row});
    tap("确定");
}

// A suspended program, whose connections are then as old as its clock is late.
void Phone::sleep(std::chrono::hours span) {
    ::kill(pid(), SIGSTOP);
    std::this_thread::sleep_for(1s);
    ::kill(pid(), SIGCONT);
    order({"sleep", std::to_string(span.count())});
}

void Phone::passTheWelcome() {
    for (int page = 0; page < 3; ++page)
        swipeLeft();
    tap("立即体验");
    tap("我的");
}

void Phone::signIn(const std::string& telephone, const std::string& password) {
    passTheWelcome();
    tap("登录");
    type("phoneTextField", telephone);
    type("passwordTextField", password);
    tap("loginBtn");
}

void Phone::enterTheRoom() {
    tap("首页");
    tap("我的Mirovo");
    // Rows that have just moved rest for a moment.
    wait(1s);
    tap("进入聊天室");
    awaitLoading();
}

bool Phone::sees(const std::string& text) {
    const rtc::Json texts = order({"texts"});
    return std::ranges::count(texts.items(), rtc::Json(text)) > 0;
}

void Phone::waitUntil(const std::function<bool()>& condition, const std::string& what) {
    // A look costs the phone more than a video frame does.
    if (support::eventually(condition, [] { std::this_thread::sleep_for(100ms); }))
        return;
    shot("failure");
    throw std::runtime_error(_name + " waited in vain for " + what + "; on the screen: " + order({"texts"}).print());
}

void Phone::awaitText(const std::string& text) {
    waitUntil([&] { return sees(text); }, text);
}

void Phone::awaitLoading() {
    waitUntil([&] { return !order({"isLoading"}).asBool(); }, "the loading to end");
}

void Phone::awaitNews() {
    const auto isTold = [&] {
        wait(5s);
        return sees("您收到一条消息");
    };
    waitUntil(isTold, "the news of a message");
    wait(1s);
}

void Phone::awaitOnline() {
    waitUntil([&] { return order({"isOnline"}).asBool(); }, "the stack's login");
}

void Phone::awaitPictureAndSpeechOf(const Phone& other) {
    // A still from earlier doesn't count.
    wait(PictureLifetime);
    const size_t before = played().size();
    waitUntil([&] { return showsCameraOf(other); }, "the picture of " + other._name);
    waitUntil([&] { return hasPlayedSpeechOf(other, before); }, "the speech of " + other._name);
}

void Phone::awaitOnlySpeechOf(const Phone& other) {
    const auto speaksUnseen = [&] {
        wait(PictureLifetime);
        const size_t before = played().size();
        waitUntil([&] { return hasPlayedSpeechOf(other, before); }, "the speech of " + other._name);
        return !showsCameraOf(other);
    };
    waitUntil(speaksUnseen, "the end of the picture of " + other._name);
}

void Phone::awaitNothingOf(const Phone& other) {
    // The talker never pauses for so long, and a camera that is still sent would fill the view again meanwhile.
    constexpr size_t QuietSeconds = 1;
    const auto isQuietAndBlank = [&] {
        wait(PictureLifetime);
        const size_t before = played().size();
        waitUntil([&] { return played(before).size() >= QuietSeconds * Second; }, "the speaker to go on");
        return support::levelDb(played(before)) < SilenceDb && !showsCameraOf(other);
    };
    waitUntil(isQuietAndBlank, "the end of the speech and the picture of " + other._name);
}

void Phone::shot(const std::string& name) {
    if (const char* folder = std::getenv("MIROVO_SHOTS"))
        order({"shot", std::string(folder) + "/road-" + name + '-' + _name + ".png"});
}

bool Phone::hasPlayedSpeechOf(const Phone& other, size_t from) const {
    return support::contains(lastSeconds(played(from), 8), other._speech);
}

Sound Phone::played(size_t from) const {
    Sound sound = support::readWav(_sounds / "speaker.wav");
    sound.erase(sound.begin(), sound.begin() + std::min(from, sound.size()));
    return sound;
}

} // namespace road
