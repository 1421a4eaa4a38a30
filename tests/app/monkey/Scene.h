#pragma once

#include "app/ui/screens/Window.h"

namespace mirovo::monkey {

/// Something that a finger can reach and that is made for it.
struct Target {
    /// The same for the same thing at a later look: its place, its class, its name and its text without digits.
    QString key;
    /// The key without the text, which the rows of a list share.
    QString kind;
    QString objectName;
    QRect area;
    bool takesText = false;
};

/// One look at the window.
struct Scene {
    explicit Scene(Window& window);

    /// The class of the screen in front.
    QString screen;
    /// The screen, or the overlay that covers it.
    QString place;
    std::vector<Target> targets;
};

/// Whether a spinner turns anywhere in sight.
bool showsSpinner(Window& window);

} // namespace mirovo::monkey
