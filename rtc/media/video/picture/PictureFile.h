#pragma once

#include "rtc/media/api/ViEFile.h"
#include "rtc/media/devices/video/I420Frame.h"

// Still pictures on disk: JPEG, 24-bit BMP, and bare I420.
namespace qivmme {

bool writePicture(const I420Frame& frame, const std::string& path, PictureFileType type);

/// No picture when the file is missing or damaged. The size is needed for I420 only.
I420Frame readPicture(const std::string& path, PictureFileType type, int width = 0, int height = 0);

/// `rgb` holds blue, green and red for each pixel, the top row first, without padding. No picture for a wrong length.
I420Frame fromRgb24(rtc::ByteSpan rgb, int width, int height);

} // namespace qivmme
