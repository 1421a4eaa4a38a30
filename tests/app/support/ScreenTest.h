#pragma once

#include "app/ui/Screen.h"
#include "app/ui/screens/AnimationFactory.h"
#include "tests/app/support/Await.h"
#include "tests/app/support/driver/Driver.h"
#include "tests/app/support/driver/StandInScreen.h"

#include <gmock/gmock.h>

namespace mirovo {

inline void PrintTo(const Question::Texts& texts, std::ostream* out) {
    *out
        << (QStringList{texts.title, texts.message, texts.cancelButton} + texts.otherButtons).join(" | ").toStdString();
}

/// A window, a clock that stands still, and a user. Link `app_driver` for it.
class ScreenTest : public testing::Test {
protected:
    ScreenTest() { ViewController::setAnimationFactory(std::make_shared<AnimationFactory>()); }

    /// Makes a screen, and shows it as the root of a navigation controller.
    template <class Screen, class... Arguments>
    std::shared_ptr<Screen> show(Arguments&&... arguments) {
        const auto screen = loadFromNibFile<Screen>(std::forward<Arguments>(arguments)...);
        window.setRootViewController(std::make_shared<NavigationController>(screen));
        user.settle();
        return screen;
    }

    /// For a person to look at: where MIROVO_SHOTS names a folder, writes the window at both widths into it.
    void shot(const QString& name) {
        if (const QString folder = qEnvironmentVariable("MIROVO_SHOTS"); !folder.isEmpty())
            user.shotAtBothWidths(folder + '/' + name);
    }

    /// For this test, the screens of these names are `StandInScreen`s.
    void standInFor(const QStringList& names) {
        for (const QString& name : names)
            _standIns.add(StandInScreen::replace(name));
    }
    /// The route by which the stand-in in front was opened.
    template <class Route>
    Route handed() {
        user.settle();
        return StandInScreen::routeInFront<Route>();
    }

    TestClock clock;
    Window window;
    Driver user{window, &clock};

private:
    DisposeBag _standIns;
};

} // namespace mirovo
