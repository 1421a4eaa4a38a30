#include "tests/app/monkey/Hand.h"

#include <QApplication>
#include <QTest>
#include <QWindow>

namespace mirovo::monkey {

namespace {

/// QTest's own clicks keep a pause after each release, so that two are never a double click.
void sendWithoutPause(QWindow& window, QEvent::Type type, QPoint position) {
    const Qt::MouseButtons held = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
    qt_handleMouseEvent(&window, position, window.mapToGlobal(position), held, Qt::LeftButton, type, {},
                        ++QTest::lastMouseTimestamp);
}

} // namespace

void runPosted() {
    for (int turn = 0; turn < 2; ++turn) {
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

void Hand::tap(QPoint position) {
    QTest::mouseClick(_window.windowHandle(), Qt::LeftButton, {}, position);
}

void Hand::doubleTap(QPoint position, MainQueue::Duration gap) {
    sendWithoutPause(*_window.windowHandle(), QEvent::MouseButtonPress, position);
    sendWithoutPause(*_window.windowHandle(), QEvent::MouseButtonRelease, position);
    pass(gap);
    tap(position);
}

void Hand::dragBy(QPoint from, QPoint distance) {
    constexpr int Steps = 3;
    QTest::mousePress(_window.windowHandle(), Qt::LeftButton, {}, from);
    for (int step = 1; step <= Steps; ++step) {
        _clock.stall(30ms);
        const QPoint next = from + distance * step / Steps;
        _finger = {std::clamp(next.x(), 1, _window.width() - 1), std::clamp(next.y(), 1, _window.height() - 1)};
        QTest::mouseMove(_window.windowHandle(), _finger);
    }
}

void Hand::lift() {
    QTest::mouseRelease(_window.windowHandle(), Qt::LeftButton, {}, _finger);
}

void Hand::turnWheel(QPoint position, int steps) {
    QWheelEvent event(position, _window.mapToGlobal(position), {}, {0, steps * QWheelEvent::DefaultDeltasPerStep},
                      Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    // Qt passes only a real wheel's events up to the parents.
    QSpontaneKeyEvent::setSpontaneous(&event);
    qApp->notify(_window.windowHandle(), &event);
}

void Hand::press(Qt::Key key, Qt::KeyboardModifiers modifiers) {
    QTest::keyClick(_window.windowHandle(), key, modifiers);
}

void Hand::goBack() {
    QTest::mouseClick(_window.windowHandle(), Qt::BackButton, {}, {_window.width() / 2, _window.height() / 2});
}

void Hand::type(const QString& text) {
    for (const char32_t character : text.toUcs4()) {
        QKeyEvent key(QEvent::KeyPress, character == '\n' ? Qt::Key_Return : 0, Qt::NoModifier,
                      QString::fromUcs4(&character, 1));
        QCoreApplication::sendEvent(_window.windowHandle(), &key);
    }
}

void Hand::commit(const QString& text) {
    QInputMethodEvent input;
    input.setCommitString(text);
    if (QWidget* field = _window.focusWidget())
        QCoreApplication::sendEvent(field, &input);
}

void Hand::pass(MainQueue::Duration span) {
    _clock.stall(span);
    _clock.advance({});
    runPosted();
}

} // namespace mirovo::monkey
