#pragma once

#include <QColor>
#include <QImage>

namespace mirovo {

/// A blurred copy at the screen's scale. The blur shows where `mask` is opaque (everywhere without one), with its
/// colours saturated by `saturationDeltaFactor`; a valid `tintColor` is laid over the whole.
QImage imgBluredWithRadius(const QImage& image, double radius, const QColor& tintColor, double saturationDeltaFactor,
                           const QImage& mask = {});

/// The same under white of the given alpha.
QImage imgWithLightAlpha(const QImage& image, double alpha, double radius, double colorSaturationFactor);
QImage imgWithAlpha(const QImage& image, double alpha, double radius);
QImage imgWithRadius(const QImage& image, double radius);
/// The blur of header backgrounds.
QImage imgWithBlur(const QImage& image);

/// The side, in pixels, of the box of which three passes come close to a Gaussian blur of `radius` points.
int blurBoxSize(double radius, double scale);

} // namespace mirovo
