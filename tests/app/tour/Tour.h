#pragma once

#include "app/main/program/Program.h"
#include "tests/app/support/FakePhotoSource.h"
#include "tests/app/support/ScreenTest.h"
#include "tests/app/support/driver/Driver.h"
#include "tests/app/support/platform/FakePlatform.h"
#include "tests/app/support/service/LoopbackService.h"

namespace mirovo {

/// The whole app, walked through as a person would. Each feature has a tour in a file of its own; `./run --tour DIR`
/// runs them all with MIROVO_SHOTS set, which makes them take their pictures.
class Tour : public testing::Test {
protected:
    /// The names of the pictures begin with `feature`.
    explicit Tour(QString feature);

    /// Starts the app with that account's stored login.
    void launchAs(const peers::sample::Account& account);
    /// Ends the tour unless that screen shows, and takes its picture.
    void at(
        const QString& screen, const QString& picture, const std::function<bool()>& isDrawn = [] { return true; });
    /// Takes the picture of the screen that `target` opens, and comes back.
    void lookAt(const QString& target, const QString& screen, const QString& picture);
    /// Its text is there, and set for the present width: none reaches the edge.
    bool isWebPageDrawn();

    TestClock clock;
    support::LoopbackService service;
    Program program;
    Window& window = program.window();
    Driver user{window, &clock};

private:
    const QString _folder = qEnvironmentVariable("MIROVO_SHOTS");
    QString _feature;
    int _pictureCount = 0;
    FakePhotoSource _photos;
    QStringList _webCalls;
    std::optional<FakeWebEngine> _fakeWeb;
};

} // namespace mirovo
