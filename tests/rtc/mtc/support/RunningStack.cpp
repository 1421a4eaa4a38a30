#include "tests/rtc/mtc/support/RunningStack.h"

#include "rtc/src/toolbox/Setting.h"
#include "rtc/src/util/Identity.h"
#include "rtc/src/zos/System.h"
#include "tests/support/Eventually.h"

using namespace std::chrono_literals;

namespace support {

RunningStack::RunningStack(const peers::Cloud::Options& options)
    : cloud(options), _observation(rtc::NotificationCenter::shared().observe(
                          "", [this](const rtc::Notification& posted) { _notifications.push_back(posted); })) {
    for (const char* device : {"media.microphone", "media.speaker", "media.camera"})
        rtc::setSetting(device, "none");
    Zos_CfgSetDeviceIdFile(folder / "device-id");
    start();
}

RunningStack::~RunningStack() {
    Mtc_Destroy();
    Zos_CfgSetMainQueue(nullptr);
    if (HasFailure())
        std::cerr << readFile(folder / "mtc/log/mtc.log");
}

void RunningStack::start() {
    Zos_CfgSetMainQueue(_loop);
    Mtc_SetHost({.bundleId = "test.mirovo",
                 .bundleVersion = "1.2",
                 .cachesFolder = folder.path(),
                 .documentsFolder = folder.path(),
                 .print = [](const std::string&) {}});
    EXPECT_EQ(Mtc_Init(peers::Cloud::AppKey), ZOS_OK);
}

void RunningStack::restart() {
    Mtc_Destroy();
    start();
}

bool RunningStack::runUntil(const std::function<bool()>& condition) {
    return eventually([&] {
        while (!condition()) {
            if (!_loop->runOne())
                return false;
        }
        return true;
    });
}

rtc::Notification RunningStack::take(std::string_view name, std::chrono::milliseconds step) {
    const auto find = [&] { return std::ranges::find(_notifications, name, &rtc::Notification::name); };
    const auto hasCome = [&] {
        while (find() == _notifications.end() && _loop->runOne()) {
        }
        return find() != _notifications.end();
    };
    if (!eventually(hasCome, [&] { clock.advance(step); }))
        throw std::runtime_error("there was no " + std::string(name));
    const rtc::Notification notification = *find();
    _notifications.erase(find());
    return notification;
}

rtc::Notification RunningStack::await(std::string_view name) {
    return take(name, 0ms);
}

rtc::Notification RunningStack::awaitTimeout(std::string_view name) {
    return take(name, 100ms);
}

size_t RunningStack::untaken(std::string_view name) {
    _loop->runDue();
    return size_t(std::ranges::count(_notifications, name, &rtc::Notification::name));
}

rtc::Json RunningStack::awaitLoginFailure() {
    EXPECT_TRUE(runUntil([] { return Mtc_GetLoginState() != MtcLoginState::LoggingIn; }));
    clock.advance(5s);
    return await(MtcLoginDidFailNotification).userInfo;
}

int RunningStack::startLogin(const std::string& user, const std::string& password) {
    return Mtc_Login(user, {cloud.serverAddress().str(), password});
}

void RunningStack::logIn(const std::string& user) {
    ASSERT_EQ(startLogin(user), ZOS_OK);
    await(MtcLoginOkNotification);
}

void RunningStack::logOut() {
    ASSERT_EQ(Mtc_Logout(), ZOS_OK);
    await(MtcDidLogoutNotification);
}

std::string RunningStack::uriOf(const std::string& user) {
    return "[username:" + user + "@" + peers::Cloud::Domain + "]";
}

std::string RunningStack::logs() const {
    std::string text;
    for (const auto& file : std::filesystem::directory_iterator(Mtc_CliGetLogDir()))
        text += readFile(file.path());
    return text;
}

} // namespace support
