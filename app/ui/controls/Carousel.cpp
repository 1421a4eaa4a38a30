#include "app/ui/controls/Carousel.h"

#include "app/ui/forms/Registry.h"
#include "app/ui/screens/Window.h"
#include "app/ui/views/Geometry.h"

#include <QMouseEvent>

namespace mirovo {

MIROVO_REGISTER(Carousel);

void Carousel::setImageUrls(const QStringList& urls) {
    dropStaleTaps(*this);
    qDeleteAll(std::exchange(_pictures, {}));
    for (const QString& url : urls) {
        _pictures << new ImageView(this);
        _pictures.last()->setImageWithUrl(url, "item_topic_default");
        _pictures.last()->lower();
        // A picture that is pressed and then hidden would keep the end of the tap to itself.
        _pictures.last()->setAttribute(Qt::WA_TransparentForMouseEvents);
    }
    _slide.stop();
    moveTo(0);
    restartTimer();
}

bool Carousel::beginDrag(QPointF direction) {
    if (direction.x() == 0 || count() < 2)
        return false;
    _slide.stop();
    _timer.dispose();
    return true;
}

void Carousel::dragBy(QPointF step) {
    moveTo(_position - step.x() / width());
}

void Carousel::endDrag(QPointF velocity) {
    constexpr double CoastSeconds = 0.25;
    const double coast = std::clamp(-velocity.x() * CoastSeconds / width(), -0.5, 0.5);
    slideTo(qRound(_position + coast));
    restartTimer();
}

void Carousel::mousePressEvent(QMouseEvent* event) {
    _pressedIndex = wrapped(int(std::floor(_position + event->position().x() / width())));
}

void Carousel::mouseReleaseEvent(QMouseEvent* event) {
    if (count() > 0 && rect().contains(event->pos()))
        _itemSelected.send(_pressedIndex);
}

void Carousel::moveTo(double position) {
    _position = position;
    const int left = int(std::floor(position));
    const int shift = qRound((position - left) * width());
    for (int index = 0; index < count(); ++index) {
        const bool isLeft = index == wrapped(left);
        _pictures[index]->setGeometry(isLeft ? -shift : width() - shift, 0, width(), height());
        _pictures[index]->setVisible(isLeft || index == wrapped(left + 1));
    }
}

void Carousel::slideTo(int position) {
    const auto arrive = [this] {
        moveTo(currentIndex());
        _scrolledToIndex.send(currentIndex());
    };
    _slide.start(
        _position, position, 350ms, [this](double between) { moveTo(between); }, arrive);
}

void Carousel::restartTimer() {
    _timer.dispose();
    if (count() > 1 && isVisible())
        _timer = MainQueue::every(Interval, [this] { slideTo(qRound(_position) + 1); });
}

} // namespace mirovo
