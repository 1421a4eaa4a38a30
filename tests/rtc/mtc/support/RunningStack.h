#pragma once

#include "peers/cloud/Cloud.h"
#include "rtc/mtc/Mtc.h"
#include "rtc/src/zos/PlainLoop.h"
#include "tests/support/PrintJson.h"
#include "tests/support/TempDir.h"

#include <gmock/gmock.h>

namespace support {

/// The client API with a loopback cloud. The stack's main thread is the test's own, and runs while the test waits.
class RunningStack : public testing::Test {
protected:
    static constexpr char Password[] = "open sesame";

    explicit RunningStack(const peers::Cloud::Options& options = {});
    ~RunningStack() override;

    /// The constructor has done this.
    void start();
    void restart();

    [[nodiscard]] bool runUntil(const std::function<bool()>& condition);
    /// Takes the oldest notification of that name that has not been taken; throws when none comes.
    rtc::Notification await(std::string_view name);
    /// The same while the clock runs a hundred times as fast, for an answer that takes a time-out. It is not for one
    /// that needs the cloud to answer in time.
    rtc::Notification awaitTimeout(std::string_view name);
    /// How many of that name have come, and not been taken.
    size_t untaken(std::string_view name);
    /// Lets the wait after a failed attempt pass, and gives the parameters of MtcLoginDidFailNotification.
    rtc::Json awaitLoginFailure();

    int startLogin(const std::string& user, const std::string& password = Password);
    void logIn(const std::string& user);
    void logOut();

    static std::string uriOf(const std::string& user);
    std::string profilesFolder() const { return folder / "mtc/profiles"; }
    /// All that the stack has written to its log folder.
    std::string logs() const;

    const TempDir folder;
    rtc::DrivenClock clock{rtc::DrivenClock::Running};
    peers::Cloud cloud;

private:
    rtc::Notification take(std::string_view name, std::chrono::milliseconds step);

    const std::shared_ptr<rtc::PlainLoop> _loop = std::make_shared<rtc::PlainLoop>();
    std::vector<rtc::Notification> _notifications;
    const rtc::NotificationCenter::Observation _observation;
};

} // namespace support
