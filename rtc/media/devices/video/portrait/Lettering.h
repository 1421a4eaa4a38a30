#pragma once

#include "rtc/media/devices/video/portrait/Canvas.h"

#include <string_view>

namespace qivmme {

/// One line of UTF-8 text, `size` pixels to the em, in the font file of the setting media.camera_font. Empty when there
/// is no such file.
Canvas::Mask lettering(std::string_view text, int size);

} // namespace qivmme
