#include "app/base/Jpeg.h"

#include <QBuffer>
#include <QPainter>

namespace mirovo {

QByteArray jpegData(const QImage& image, double quality) {
    QImage opaque(image.size(), QImage::Format_RGB32);
    if (opaque.isNull())
        return {};
    opaque.fill(Qt::white);
    QPainter(&opaque).drawImage(opaque.rect(), image);
    QBuffer jpeg;
    opaque.save(&jpeg, "JPEG", qRound(quality * 100));
    return jpeg.data();
}

} // namespace mirovo
