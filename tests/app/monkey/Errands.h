#pragma once

#include "tests/app/monkey/Counterpart.h"
#include "tests/app/monkey/Hand.h"
#include "tests/app/support/driver/Driver.h"

namespace mirovo::monkey {

/// The app is in a state that a person couldn't get out of, or can't see.
class DeadEnd : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// What chance would take too long for, done by taps from wherever the app stands. An errand may come to nothing, since
/// anything can come between; but it throws `DeadEnd` when the app doesn't come to rest, or has no way home.
class Errands {
public:
    Errands(Window& window, TestClock& clock, World& world, Counterpart& counterpart, Dice& dice)
        : _window(window), _world(world), _counterpart(counterpart), _dice(dice), _hand(window, clock),
          _user(window, &clock) {}

    /// Until no request is under way. Animations stay where they are.
    void awaitAnswers();
    /// With the service at its best, waits until nothing moves and every spinner has gone or a question is asked.
    void awaitRest();
    /// To the first screen of a tab, and out of any meeting.
    void goHome();
    /// Signs out whoever else is signed in.
    void signIn(const QString& userId);
    void enterARoom();

private:
    void await(const std::function<bool()>& condition, const QString& what);
    [[noreturn]] void fail(const QString& what);
    void attempt(const QString& name, const std::function<void()>& steps);
    bool isHome() const;
    void stepHomewards(bool isStuck);
    void completeProfile();
    void openTab(const QString& title);

    Window& _window;
    World& _world;
    Counterpart& _counterpart;
    Dice& _dice;
    Hand _hand;
    Driver _user;
};

} // namespace mirovo::monkey
