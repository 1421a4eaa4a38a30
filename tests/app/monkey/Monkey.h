#pragma once

#include "tests/app/monkey/Curiosity.h"
#include "tests/app/monkey/Errands.h"

#include <map>

namespace mirovo::monkey {

/// Uses the launched app at random, while the far side now and then is slow, fails or ends the login.
class Monkey {
public:
    /// Where it has been.
    struct Record {
        int actions = 0;
        /// How many actions each screen has had.
        std::map<QString, int> screens;
        /// By the room's screen.
        std::map<QString, int> roomsEntered;
        int roomsLeft = 0;
        /// Those in a room with the counterpart in its conference.
        int actionsInCompany = 0;
        int signIns = 0;
    };

    /// It keeps coming back to the account of `userId`.
    Monkey(Window& window, TestClock& clock, World& world, QString userId, unsigned seed);

    /// One action, and the errand that is due. Throws `DeadEnd`.
    void act();
    /// Takes the app home and out of any meeting. Throws `DeadEnd`.
    void finish();
    const Record& record() const { return _record; }

private:
    void runDueErrand();
    void chooseAction(const Scene& scene);
    void proceed();
    void watchRooms();
    void note(const Scene& scene, const QString& action) const;

    void tapTarget(const Scene& scene);
    void fillForm(const Scene& scene);
    void enterText(const Scene& scene, const QString& text);
    QString fittingText(const QString& field);
    void goBack(const Scene& scene);
    void tapAnywhere(const Scene& scene);
    void pressKey(const Scene& scene);
    void drag(const Scene& scene);
    void scroll(const Scene& scene);
    void skipTime(const Scene& scene);
    void resizeWindow(const Scene& scene);
    void holdAnswers(const Scene& scene);
    void disturb(const Scene& scene);
    QPoint anywhere();

    Window& _window;
    World& _world;
    const QString _userId;
    Dice _dice;
    Hand _hand;
    Curiosity _curiosity{_dice};
    Counterpart _counterpart{_world, _dice};
    Errands _errands;

    Record _record;
    /// For so many more actions the service misbehaves: it keeps its answers back, or gives bad ones.
    int _faultLasts = 0;
    bool _isHolding = false;
    /// How many actions ago the app was last in a room, and last signed in as `_userId`.
    int _sinceRoom = 0;
    int _sinceSignedIn = 0;
    bool _isInRoom = false;
    DisposeBag _bag;
};

} // namespace mirovo::monkey
