#pragma once

#include "rtc/media/devices/video/FrameStamp.h"
#include "rtc/media/devices/video/portrait/Canvas.h"

#include <string>

namespace qivmme {

/// The test camera's pictures: somebody in a room who sways, blinks and talks, with a name tag, and the frame stamp as
/// a picture on the wall. The name chooses the looks. Name and stamp survive a cut to 16:9 or to a square.
class Portrait {
public:
    /// The back camera sees another wall.
    Portrait(std::string name, int width, int height, bool backCamera = false);

    /// The scene `seconds` after its start, stamped now.
    I420Frame frameAt(double seconds) const;
    /// Stamped with `seconds`, so that every run gets the same picture.
    I420Frame repeatableFrameAt(double seconds) const;

private:
    I420Frame draw(double seconds, const FrameStamp& stamp) const;

    std::string _name;
    float _scale;
    Canvas _room;
    Canvas _body;
    Canvas _head;
};

} // namespace qivmme
