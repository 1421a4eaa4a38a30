#pragma once

#include "app/base/Subject.h"

#include <QRect>

namespace mirovo {

struct KeyboardInfo {
    /// Where the keyboard ends up, in the window.
    QRect endFrame;
};

/// What the on-screen keyboard does, where the platform has one. The signals never end.
class KeyboardUtil {
public:
    static Signal<KeyboardInfo> keyboardWillShowSignal();
    static Signal<KeyboardInfo> keyboardDidShowSignal();
    static Signal<KeyboardInfo> keyboardWillHideSignal();
    static Signal<KeyboardInfo> keyboardDidHideSignal();
    static Signal<KeyboardInfo> keyboardWillChangeFrameSignal();
    static Signal<KeyboardInfo> keyboardDidChangeFrameSignal();

    /// Tells all that the keyboard comes or goes. The platform's input method does this, and a test may.
    static void announce(bool visible, const QRect& endFrame);
};

} // namespace mirovo
