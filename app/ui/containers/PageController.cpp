#include "app/ui/containers/PageController.h"

#include "app/ui/views/Draggable.h"

namespace mirovo {

namespace {

Stage::Motion motionOf(PageController::Direction direction) {
    return direction == PageController::Direction::Forward ? Stage::Motion::Forward : Stage::Motion::Reverse;
}

} // namespace

class PageController::SwipeArea : public View, public Draggable {
public:
    explicit SwipeArea(PageController& pages) : _pages(pages) {}

    bool beginDrag(QPointF direction) override {
        if (direction.x() == 0 || _pages.stage().isMoving() || !_pages.shownViewController())
            return false;
        const Direction way = direction.x() < 0 ? Direction::Forward : Direction::Reverse;
        _from = _pages.shownViewController();
        const ScreenPtr to = _pages._neighbour(_from.lock(), way);
        if (!to)
            return false;
        _to = to;
        _sign = direction.x() < 0 ? -1 : 1;
        _travel = 0;
        _pages.adopt(to);
        _pages.stage().beginSwipe(to, motionOf(way), {});
        return true;
    }

    void dragBy(QPointF step) override {
        _travel = std::clamp<double>(_travel + step.x() * _sign, 0, width());
        _pages.stage().setProgress(_travel / width());
    }

    void endDrag(QPointF velocity) override {
        constexpr double CoastSeconds = 0.25;
        const bool undisturbed = _pages.shownViewController() == _from.lock();
        const bool turns = undisturbed && _travel + velocity.x() * _sign * CoastSeconds > width() / 2.0;
        _pages.stage().endSwipe(turns);
        PageController& pages = _pages;
        pages.showChild(turns ? _to.lock() : pages.shownViewController(), Stage::Motion::Forward,
                        [&pages] { pages._swipeFinished.send(pages.shownViewController()); });
    }

private:
    PageController& _pages;
    std::weak_ptr<ViewController> _from;
    std::weak_ptr<ViewController> _to;
    int _sign = 1;
    double _travel = 0;
};

void PageController::setViewController(const ScreenPtr& page, Direction direction, bool animated) {
    adopt(page);
    showChild(page, animated ? motionOf(direction) : Stage::Motion::None);
}

void PageController::clear() {
    showChild(nullptr, Stage::Motion::None);
    setChildViewControllers({});
}

void PageController::viewDidLoad() {
    auto* area = new SwipeArea(*this);
    pinToEdges(*area, view());
    pinToEdges(stage(), *area);
}

void PageController::adopt(const ScreenPtr& page) {
    if (page->parentViewController() == this)
        return;
    std::vector<ScreenPtr> pages = childViewControllers();
    pages.push_back(page);
    setChildViewControllers(std::move(pages));
}

} // namespace mirovo
