#include "peers/api/sample/Pictures.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QPainterPath>

#include <cmath>
#include <numbers>

// Shapes only: fonts would need a QGuiApplication.
namespace peers::sample {
namespace {

constexpr int FastPng = 80;

/// Steps of the golden angle keep the hues of neighbouring numbers far apart.
QColor tone(int number, int saturation, int lightness, int turn = 0) {
    return QColor::fromHsl((number * 137 + 200 + turn) % 360, saturation, lightness);
}

void disc(QPainter& painter, const QColor& colour, QPointF centre, qreal width, qreal height) {
    painter.setBrush(colour);
    painter.drawEllipse(centre, width / 2, height / 2);
}

void paintPerson(QPainter& painter, int number, bool longHair) {
    const QColor hair = QColor::fromHsl(20, 70, 35 + number % 3 * 14);
    const QColor skin = QColor::fromHsl(26, 190, 212 - number % 4 * 6);
    painter.fillRect(0, 0, 100, 100, tone(number, 140, 220));
    if (longHair)
        disc(painter, hair, {50, 53}, 54, 66);
    disc(painter, tone(number, 120, 120), {50, 104}, 76, 60);
    disc(painter, skin.darker(107), {50, 70}, 17, 22);
    disc(painter, hair, {50, 39}, 46, 44);
    disc(painter, skin, {50, 48}, 39, 44);
    disc(painter, hair, {number % 2 ? 45.0 : 55.0, 30}, 31, 16);
    for (const qreal x : {42.0, 58.0})
        disc(painter, hair, {x, 49}, 3.6, 4.4);
    painter.setPen(QPen(QColor(190, 100, 90), 1.6, Qt::SolidLine, Qt::RoundCap));
    painter.drawArc(QRectF(44, 53, 12, 8), 200 * 16, 140 * 16);
}

void paintHills(QPainter& painter, int number) {
    QLinearGradient sky(0, 0, 0, 45);
    sky.setColorAt(0, tone(number, 140, 180));
    sky.setColorAt(1, tone(number, 200, 230, 40));
    painter.fillRect(0, 0, 100, 60, sky);
    disc(painter, QColor(255, 250, 235, 230), {20.0 + number * 23 % 60, 17}, 13, 13);
    for (int ridge = 0; ridge < 4; ++ridge) {
        QPainterPath hill({0, 60});
        for (int x = 0; x <= 100; ++x)
            hill.lineTo(x, 29 + ridge * 8 + 4 * std::sin(x / (10.0 + ridge * 2) + number + ridge * 2) +
                               1.2 * std::sin(x / 4.3 + number * ridge));
        hill.lineTo(100, 60);
        painter.fillPath(hill, tone(number, 90, 175 - ridge * 35));
    }
}

void paintRosette(QPainter& painter, int number) {
    disc(painter, tone(number, 160, 140), {50, 50}, 100, 100);
    const int petals = 3 + number % 6;
    for (int petal = 0; petal < petals; ++petal) {
        const qreal angle = 2 * std::numbers::pi * petal / petals;
        disc(painter, QColor(255, 255, 255, 150), {50 + 16 * std::sin(angle), 50 - 16 * std::cos(angle)}, 30, 30);
    }
}

struct Motif {
    const char* name;
    QSize size;
    void (*paint)(QPainter&, int number); ///< On a canvas 100 wide.

    QString path(int number) const { return QString("pictures/%1/%2.png").arg(name).arg(number); }
};

constexpr Motif Man{"man", {210, 210}, [](QPainter& painter, int number) { paintPerson(painter, number, false); }};
constexpr Motif Woman{"woman", {210, 210}, [](QPainter& painter, int number) { paintPerson(painter, number, true); }};
constexpr Motif Cover{"cover", {750, 450}, paintHills};
constexpr Motif Icon{"icon", {120, 120}, paintRosette};

QByteArray render(const Motif& motif, int number) {
    QImage image(motif.size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.scale(image.width() / 100.0, image.width() / 100.0);
    motif.paint(painter, number);
    painter.end();

    QBuffer png;
    image.save(&png, "PNG", FastPng);
    return png.data();
}

} // namespace

QString avatarPath(int number, bool longHair) {
    return (longHair ? Woman : Man).path(number);
}

QString coverPath(int number) {
    return Cover.path(number);
}

QString iconPath(int number) {
    return Icon.path(number);
}

std::optional<QByteArray> paint(const QString& path) {
    const int number = path.section('/', -1).section('.', 0, 0).toUShort();
    for (const Motif& motif : {Man, Woman, Cover, Icon})
        if (motif.path(number) == path)
            return render(motif, number);
    return std::nullopt;
}

} // namespace peers::sample
