#include "app/ui/pictures/Images.h"

#include "app/ui/views/Geometry.h"

#include <QBuffer>
#include <QFile>
#include <QHash>
#include <QImageReader>
#include <QPixmapCache>
#include <QSvgRenderer>
#include <QtEndian>
#include <qdrawutil.h>

#include <cstdlib>
#include <limits>

namespace mirovo {

namespace {

constexpr double Unbounded = std::numeric_limits<double>::max();
/// Of a picture that is read. The photos of many phones are larger, and would take 200 MB each.
constexpr int LargestSide = 4096;
/// Each scan of a JPEG may go over the whole picture, and takes but a few bytes. Real ones have up to 20.
constexpr int MostScans = 50;

/// libjpeg keeps a progressive picture whole, in the size that its head claims, which no limit of Qt's counts. Its own
/// is read from the environment, so it is set before there are threads. A photo of 100 megapixels takes 300 MB, and one
/// of 61 whose colours are as fine as its brightness takes 361 MB.
[[maybe_unused]] const int libjpegIsLimited = setenv("JPEGMEM", "400m", true);

/// Whether a JPEG is decoded in a few seconds at most. Markers are found as libjpeg finds them, which skips whatever
/// else lies between two, such as a scan's data.
bool isDecodedSoon(const QByteArray& jpeg) {
    constexpr uchar FirstWithLength = 0xC0, FirstRestart = 0xD0, Start = 0xD8, End = 0xD9, Scan = 0xDA;
    // Far slower, and no browser shows it.
    constexpr uchar Arithmetic = 0xC9, ProgressiveArithmetic = 0xCA;
    int scans = 0;
    for (qsizetype at = 2; (at = jpeg.indexOf('\xFF', at)) >= 0 && at + 3 < jpeg.size();) {
        const uchar marker = jpeg[++at];
        if (marker == End)
            break;
        if (marker == 0xFF)
            continue;
        ++at;
        // Within a scan's data, libjpeg goes on right behind such a marker.
        if (marker < FirstWithLength || (marker >= FirstRestart && marker <= Start))
            continue;
        if (marker == Arithmetic || marker == ProgressiveArithmetic || (marker == Scan && ++scans > MostScans))
            return false;
        at += std::max<int>(2, qFromBigEndian<quint16>(jpeg.constData() + at));
    }
    return true;
}

QImage clearImage(const QSize& pixels) {
    QImage image(pixels, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    return image;
}

QImage render(const QString& path) {
    QSvgRenderer drawing(path);
    const double scale = std::max(2.0, screenScale());
    QImage image = clearImage(drawing.defaultSize() * scale);
    {
        QPainter painter(&image);
        drawing.render(&painter);
    }
    image.setDevicePixelRatio(scale);
    return image;
}

QSizeF shownSize(const QImage& image, const QSizeF& room, ContentMode mode) {
    const QSizeF size = image.deviceIndependentSize();
    switch (mode) {
    case ContentMode::AspectFill:
        return size.scaled(room, Qt::KeepAspectRatioByExpanding);
    case ContentMode::AspectFit:
        return size.scaled(room, Qt::KeepAspectRatio);
    case ContentMode::ScaleToFill:
    case ContentMode::Stretch:
        return room;
    case ContentMode::Center:
        break;
    }
    return size;
}

/// At the image's own scale.
QImage stretched(const QImage& image, const QSize& room) {
    QImage result = clearImage(room * image.devicePixelRatio());
    const QSize caps = (image.size().boundedTo(result.size()) - QSize(2, 2)).expandedTo({0, 0}) / 2;
    const QMargins margins(caps.width(), caps.height(), caps.width(), caps.height());
    QPixmap source = QPixmap::fromImage(image);
    source.setDevicePixelRatio(1);
    QPainter painter(&result);
    qDrawBorderPixmap(&painter, result.rect(), margins, source);
    return result;
}

QImage compose(const QImage& image, const QSize& room, ContentMode mode, double radius, double scale) {
    QImage result = clearImage(room * scale);
    QRectF whole({}, shownSize(image, room, mode) * scale);
    whole.moveCenter(QRectF(result.rect()).center());
    const QRect shown = whole.toRect() & result.rect();
    if (shown.isEmpty())
        return result;

    // Cropped before it is scaled: a long, thin picture would otherwise grow without bounds.
    const QTransform toSource = QTransform::fromScale(image.width() / whole.width(), image.height() / whole.height());
    const QRect source = toSource.mapRect((whole & QRectF(result.rect())).translated(-whole.topLeft())).toAlignedRect();
    QImage part =
        image.copy(source & image.rect()).scaled(shown.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    part.setDevicePixelRatio(1);

    QPainter painter(&result);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(part);
    painter.setBrushOrigin(shown.topLeft());
    painter.drawRoundedRect(shown, radius * scale, radius * scale);
    return result;
}

} // namespace

QImage imageNamed(const QString& name) {
    static QHash<QString, QImage> rendered;
    const QString path = ":/pictures/" + name + ".svg";
    if (!rendered.contains(name))
        rendered[name] = QFile::exists(path) ? render(path) : QImage();
    return rendered[name];
}

QImage imageWithData(const QByteArray& bytes) {
    QBuffer buffer;
    buffer.setData(bytes);
    buffer.open(QIODevice::ReadOnly);
    const QByteArray format = QImageReader::imageFormat(&buffer);
    if (format != "jpeg" && format != "png" && format != "gif")
        return {};
    if (format == "jpeg" && !isDecodedSoon(bytes))
        return {};
    QImageReader reader(&buffer, format);
    reader.setAutoTransform(true);
    if (const QSize size = reader.size(); std::max(size.width(), size.height()) > LargestSide)
        reader.setScaledSize(size.scaled(LargestSide, LargestSide, Qt::KeepAspectRatio).expandedTo({1, 1}));
    return reader.read();
}

QByteArray pngData(const QImage& image) {
    QBuffer buffer;
    image.save(&buffer, "PNG");
    return buffer.data();
}

QImage createImageWithColor(const QColor& color, const QRect& rect) {
    QImage image = clearImage(rect.size());
    image.fill(color);
    return image;
}

QImage tinted(const QImage& image, const QColor& color) {
    if (image.isNull())
        return {};
    QImage result = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&result);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(result.rect(), color);
    return result;
}

QImage resizeWithinWidth(const QImage& image, double width, double height) {
    if (image.isNull())
        return {};
    const QSizeF size = image.deviceIndependentSize();
    const double factor = std::min(width / size.width(), height / size.height());
    const QSize pixels = (QSizeF(image.size()) * factor).toSize().expandedTo({1, 1});
    return image.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

QImage resizeWithinWidth(const QImage& image, double width) {
    return resizeWithinWidth(image, width, Unbounded);
}

QImage resizeWithinHeight(const QImage& image, double height) {
    return resizeWithinWidth(image, Unbounded, height);
}

void drawImage(QPainter& painter, const QRect& rect, const QImage& image, ContentMode mode, double radius) {
    if (image.isNull() || rect.isEmpty())
        return;
    const double scale = painter.deviceTransform().m11();
    const QString key = QString::asprintf("%lld %d %d %d %g %g", image.cacheKey(), rect.width(), rect.height(),
                                          int(mode), radius, scale);
    QPixmap pixmap;
    if (!QPixmapCache::find(key, &pixmap)) {
        pixmap = QPixmap::fromImage(compose(mode == ContentMode::Stretch ? stretched(image, rect.size()) : image,
                                            rect.size(), mode, radius, scale));
        QPixmapCache::insert(key, pixmap);
    }
    painter.drawPixmap(rect, pixmap);
}

} // namespace mirovo
