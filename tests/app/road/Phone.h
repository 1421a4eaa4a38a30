#pragma once

#include "peers/link/ClientLink.h"
#include "peers/member/process/MemberProcess.h"
#include "tests/app/road/FarSide.h"
#include "tests/support/TempDir.h"
#include "tests/support/sound/Sound.h"

#include <chrono>
#include <optional>

namespace road {

/// The app in a process of its own (phone/main.cpp), in the hands of a person who sits before its camera and talks
/// without end. The steps are those of `mirovo::Driver`. What can't be done, or never comes about, throws.
class Phone {
public:
    /// `talker` chooses the voice; see `support::speech`.
    Phone(const FarSide& farSide, std::string name, int talker);

    /// Starts the app on what it has left in its home folder.
    void start();
    /// False unless the app ends in good order.
    bool quit();
    void kill();
    const std::filesystem::path& home() const { return _home.path(); }

    /// All that the phone sends and gets passes here.
    peers::ClientLink& link() { return _link; }
    /// Else every step waits for the requests under way, which a broken link never lets end.
    void setWaitsForNetwork(bool waits) { order({"waitForNetwork", waits ? "yes" : "no"}); }
    /// Does what the stack's watch on the machine's interfaces does when one of them has a new address.
    void tellOfNewNetwork() { order({"tellOfNewNetwork"}); }
    /// A simulated USB camera. Once it has been plugged in, rooms use it and not the test camera.
    void plugInCamera() { order({"plugInCamera", _name}); }
    void pullOutCamera() { order({"pullOutCamera", _name}); }

    void tap(const std::string& target) { order({"tap", target}); }
    void type(const std::string& target, const std::string& text) { order({"type", target, text}); }
    void answer(const std::string& button) { order({"answer", button}); }
    /// Opens the picker behind `target`, turns its wheels to `rows`, and confirms.
    void choose(const std::string& target, const std::vector<std::string>& rows = {});
    void scrollTo(const std::string& target) { order({"scrollTo", target}); }
    void swipeLeft() { order({"swipeLeft"}); }
    /// Lets time pass on this app's clock, which otherwise stands still.
    void wait(std::chrono::seconds span) { order({"wait", std::to_string(span.count())}); }

    /// From now on the app runs as for a user: on the real clock, and without its verbose log.
    void runInRealTime() { order({"runInRealTime"}); }
    /// How many pictures the foremost large video view has painted since the last call; 0 at the first.
    int64_t takePaintCount() { return order({"takePaintCount"}).asInt(); }
    /// The machine sleeps for that long, as with its lid closed, and then somebody touches the window.
    void sleep(std::chrono::hours span);
    /// To another program's window, and back.
    void turnAway() { order({"turnAway"}); }
    void turnBack() { order({"turnBack"}); }
    pid_t pid() const { return _process->pid(); }

    /// The way from the first start to the personal centre, and on through the sign-in.
    void passTheWelcome();
    void signIn(const std::string& telephone, const std::string& password);
    /// That of the next meeting, whether the stack is logged in yet or not.
    void enterTheRoom();

    std::string text(const std::string& target) { return order({"text", target}).asString(); }
    std::string screenName() { return order({"screenName"}).asString(); }
    bool sees(const std::string& text);
    /// Whether these words are part of a text on the screen.
    bool reads(const std::string& words) { return texts().find(words) != std::string::npos; }
    /// All that can be read on the screen.
    std::string texts() { return order({"texts"}).print(); }
    bool showsCameraOf(const Phone& other) { return order({"showsCamera", other._name}).asBool(); }

    void waitUntil(const std::function<bool()>& condition, const std::string& what);
    void awaitText(const std::string& text);
    void awaitLoading();
    /// Until the app tells of a new message, which it learns as the time passes.
    void awaitNews();
    /// The stack's login follows the app's, and nothing on the screen tells of it.
    void awaitOnline();
    /// Until the window shows the other's camera, and the speaker has played the other's speech since this call.
    void awaitPictureAndSpeechOf(const Phone& other);
    /// Until the speaker plays the other's speech while no picture of the other comes any more.
    void awaitOnlySpeechOf(const Phone& other);
    /// Until the speaker is silent and no picture of the other comes any more.
    void awaitNothingOf(const Phone& other);
    /// For a person to look at: where MIROVO_SHOTS names a folder, writes the window into it.
    void shot(const std::string& name);

private:
    rtc::Json order(rtc::Json::Array words);
    bool hasPlayedSpeechOf(const Phone& other, size_t from) const;
    /// The samples that the speaker has played in this room, from that one on.
    support::Sound played(size_t from = 0) const;

    const std::string _name;
    const support::Sound _speech;
    peers::ClientLink _link;
    support::TempDir _home;
    support::TempDir _sounds;
    peers::MemberProcess::Options _options;
    std::optional<peers::MemberProcess> _process;
};

} // namespace road
