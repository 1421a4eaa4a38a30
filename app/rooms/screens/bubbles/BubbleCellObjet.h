#pragma once

#include <QString>

namespace mirovo {

/// A notice that floats over the video for a few seconds.
struct BubbleCellObjet {
    enum class Status { Text = 0, Closable = 1, Request = 2 };

    /// The user id of whom it is about.
    QString objetId = {};
    /// A name, or a notice that stands alone.
    QString objetdetail1 = {};
    QString objetdetail2 = {};
    Status objetStatus = Status::Text;
    /// It has expired or been answered.
    bool toDestory = false;
    /// The ticks that it has left.
    int countdown = 5;
};

} // namespace mirovo
