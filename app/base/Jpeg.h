#pragma once

#include <QByteArray>
#include <QImage>

namespace mirovo {

/// `quality` runs from 0 to 1. What is clear becomes white. Empty when the image is null.
QByteArray jpegData(const QImage& image, double quality);

} // namespace mirovo
