#pragma once

#include <QString>

namespace mirovo {

/// What a `PersonalDataNormalCell` or a `StarTextArrowCell` shows.
struct ProfileRow {
    QString title;
    QString text;
    /// In grey, in place of an empty text.
    QString placeholder = {};
    bool hidesArrow = false;
};

} // namespace mirovo
