#pragma once

#include "app/ui/screens/Window.h"

namespace mirovo::monkey {

/// Gives the window input events and the app its time. Unlike the `Driver` it neither looks nor waits.
class Hand {
public:
    Hand(Window& window, TestClock& clock) : _window(window), _clock(clock) {}

    void tap(QPoint position);
    /// The app has `gap` to act on the first half.
    void doubleTap(QPoint position, MainQueue::Duration gap);
    /// The finger stays down until `lift`.
    void dragBy(QPoint from, QPoint distance);
    void lift();
    void turnWheel(QPoint position, int steps);
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {});
    /// With the mouse's back button.
    void goBack();
    /// Into whatever has the focus: key by key, or in one piece as from an input method.
    void type(const QString& text);
    void commit(const QString& text);

    /// In one jump: each timer that falls due fires once, and the window is painted once.
    void pass(MainQueue::Duration span);

private:
    Window& _window;
    TestClock& _clock;
    QPoint _finger;
};

/// Runs what is posted, which also lays out and paints.
void runPosted();

} // namespace mirovo::monkey
