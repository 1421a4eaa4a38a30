#include "app/ui/overlays/Overlay.h"

#include <QMouseEvent>

namespace mirovo {

Overlay::Overlay(MainQueue::Duration duration) : _duration(duration) {
    setAttribute(Qt::WA_NoMousePropagation);
}

void Overlay::attach(QWidget& host) {
    pinToEdges(*this, host);
    hide();
}

void Overlay::appear(bool animated) {
    show();
    raise();
    if (animated)
        _animation.start(_presence, 1, _duration, [this](double presence) { setPresence(presence); });
    else
        setPresence(1);
}

void Overlay::disappear(bool animated) {
    if (std::exchange(_leaving, true) && animated)
        return;
    setAttribute(Qt::WA_TransparentForMouseEvents);
    _animation.stop();
    const auto remove = [this] { removeFromSuperview(*this); };
    if (animated)
        _animation.start(
            _presence, 0, _duration, [this](double presence) { setPresence(presence); }, remove);
    else
        remove();
}

void Overlay::setPresence(double presence) {
    _presence = presence;
    arrange();
}

void Overlay::resizeEvent(QResizeEvent*) {
    arrange();
}

// The second tap of a double tap on what has brought it up is none of its own.
void Overlay::mouseReleaseEvent(QMouseEvent* event) {
    if (_presence == 1 && rect().contains(event->pos()))
        tapped(event->pos());
}

} // namespace mirovo
