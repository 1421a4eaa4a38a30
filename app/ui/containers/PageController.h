#pragma once

#include "app/ui/containers/ContainerController.h"

namespace mirovo {

/// Pages side by side, of which one shows; the user swipes to its neighbours.
class PageController : public ContainerController {
public:
    enum class Direction { Forward, Reverse };
    /// The page beside the given one; null at an end.
    using Neighbour = std::function<ScreenPtr(const ScreenPtr& page, Direction direction)>;

    explicit PageController(Neighbour neighbour) : _neighbour(std::move(neighbour)) {}

    void setViewController(const ScreenPtr& page, Direction direction, bool animated);
    /// Lets all pages go, so that another container can take them.
    void clear();
    /// The page that shows after each swipe, also one that fell back.
    Signal<ScreenPtr> swipeFinished() const { return _swipeFinished; }

protected:
    void viewDidLoad() override;

private:
    class SwipeArea;

    void adopt(const ScreenPtr& page);

    Neighbour _neighbour;
    Subject<ScreenPtr> _swipeFinished;
};

} // namespace mirovo
