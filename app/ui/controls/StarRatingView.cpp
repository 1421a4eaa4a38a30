#include "app/ui/controls/StarRatingView.h"

#include "app/ui/forms/Registry.h"
#include "app/ui/pictures/Images.h"

#include <QMouseEvent>
#include <QPainter>

namespace mirovo {

MIROVO_REGISTER(StarRatingView);

StarRatingView::StarRatingView(QWidget* parent) : View(parent) {
    setStarSize(13);
    setEditable(false);
}

void StarRatingView::setRating(double rating) {
    change(_rating, std::clamp<double>(rating, 0, MaxRating));
}

void StarRatingView::setStarSize(int size) {
    setFixedHeight(size);
    setFixedWidth((MaxRating - 1) * pitch() + size);
}

void StarRatingView::setEditable(bool editable) {
    setAttribute(Qt::WA_TransparentForMouseEvents, !editable);
}

bool StarRatingView::setFormProperty(const FormProperty& property) {
    return property.set("starSize", this, &StarRatingView::setStarSize) ||
           property.set("editable", this, &StarRatingView::setEditable) || View::setFormProperty(property);
}

void StarRatingView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const int halves = qRound(2 * _rating);
    for (int star = 0; star < MaxRating; ++star) {
        const int lit = halves - 2 * star;
        const QImage image = imageNamed(lit >= 2 ? "icn_star_blue" : lit == 1 ? "icn_star_half" : "icn_star");
        drawImage(painter, {star * pitch(), 0, height(), height()}, image, ContentMode::AspectFit);
    }
}

void StarRatingView::mouseReleaseEvent(QMouseEvent* event) {
    if (!rect().contains(event->pos()))
        return;
    const int tapped = event->pos().x() / pitch() + 1;
    setRating(tapped == 1 && _rating == 1 ? 0 : tapped);
}

} // namespace mirovo
