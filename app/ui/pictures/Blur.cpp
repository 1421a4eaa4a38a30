#include "app/ui/pictures/Blur.h"

#include "app/ui/views/Geometry.h"

#include <QPainter>

#include <array>
#include <cmath>
#include <limits>
#include <numbers>

namespace mirovo {

namespace {

constexpr double Epsilon = std::numeric_limits<float>::epsilon();
constexpr int Channels = 4;

/// Averages each of `count` pixels, `stride` bytes apart, with its neighbours; the two ends are extended.
void blurLine(const uchar* in, uchar* out, int count, qsizetype stride, int box) {
    const int reach = box / 2;
    for (int channel = 0; channel < Channels; ++channel) {
        const auto at = [&](int index) { return in[std::clamp(index, 0, count - 1) * stride + channel]; };
        int sum = 0;
        for (int index = -reach; index <= reach; ++index)
            sum += at(index);
        for (int index = 0; index < count; ++index) {
            out[index * stride + channel] = uchar((sum + reach) / box);
            sum += at(index + reach + 1) - at(index - reach);
        }
    }
}

void boxBlur(QImage& image, int box) {
    QImage across(image.size(), image.format());
    for (int y = 0; y < image.height(); ++y)
        blurLine(image.constScanLine(y), across.scanLine(y), image.width(), Channels, box);
    for (int x = 0; x < image.width(); ++x)
        blurLine(across.constBits() + x * Channels, image.bits() + x * Channels, image.height(), image.bytesPerLine(),
                 box);
}

void saturate(QImage& image, double s) {
    constexpr int Divisor = 256;
    // A row for each of blue, green and red going in; a column for each coming out.
    const double matrix[3][3] = {{0.0722 + 0.9278 * s, 0.0722 - 0.0722 * s, 0.0722 - 0.0722 * s},
                                 {0.7152 - 0.7152 * s, 0.7152 + 0.2848 * s, 0.7152 - 0.7152 * s},
                                 {0.2126 - 0.2126 * s, 0.2126 - 0.2126 * s, 0.2126 + 0.7873 * s}};
    auto* pixels = reinterpret_cast<QRgb*>(image.bits());
    for (QRgb* pixel = pixels; pixel != pixels + image.sizeInBytes() / Channels; ++pixel) {
        const std::array in{qBlue(*pixel), qGreen(*pixel), qRed(*pixel)};
        const auto out = [&](int column) {
            int sum = 0;
            for (int row = 0; row < 3; ++row)
                sum += in[row] * qRound(matrix[row][column] * Divisor);
            return std::clamp((sum + Divisor / 2) / Divisor, 0, qAlpha(*pixel));
        };
        *pixel = qRgba(out(2), out(1), out(0), qAlpha(*pixel));
    }
}

} // namespace

int blurBoxSize(double radius, double scale) {
    return int(std::floor(radius * scale * 3 * std::sqrt(2 * std::numbers::pi) / 4 + 0.5)) | 1;
}

QImage imgBluredWithRadius(const QImage& image, double radius, const QColor& tintColor, double saturationDeltaFactor,
                           const QImage& mask) {
    if (image.isNull())
        return {};
    const QSize pixels = (image.deviceIndependentSize() * screenScale()).toSize().expandedTo({1, 1});
    QImage result = image.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                        .convertToFormat(QImage::Format_ARGB32_Premultiplied);
    result.setDevicePixelRatio(1);

    if (radius > Epsilon) {
        QImage effect = result;
        for (int pass = 0; pass < 3; ++pass)
            boxBlur(effect, blurBoxSize(radius, screenScale()));
        if (std::abs(saturationDeltaFactor - 1) > Epsilon)
            saturate(effect, saturationDeltaFactor);
        if (!mask.isNull()) {
            QPainter painter(&effect);
            painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
            painter.drawImage(effect.rect(), mask);
        }
        QPainter(&result).drawImage(0, 0, effect);
    }
    if (tintColor.isValid())
        QPainter(&result).fillRect(result.rect(), tintColor);
    result.setDevicePixelRatio(screenScale());
    return result;
}

QImage imgWithLightAlpha(const QImage& image, double alpha, double radius, double colorSaturationFactor) {
    return imgBluredWithRadius(image, radius, QColor::fromRgbF(1, 1, 1, float(alpha)), colorSaturationFactor);
}

QImage imgWithAlpha(const QImage& image, double alpha, double radius) {
    return imgWithLightAlpha(image, alpha, radius, 1);
}

QImage imgWithRadius(const QImage& image, double radius) {
    return imgWithAlpha(image, 0, radius);
}

QImage imgWithBlur(const QImage& image) {
    return imgWithRadius(image, 10);
}

} // namespace mirovo
