#include "app/ui/containers/ContainerController.h"

namespace mirovo {

ContainerController::ContainerController()
    : _stage(std::make_unique<Stage>([this](ViewController& child) -> QWidget& { return widgetOf(child); })) {}

void ContainerController::showChild(const ScreenPtr& child, Stage::Motion motion, Completion completion) {
    _shown = child;
    _stage->show(child, motion, std::move(completion));
}

void ContainerController::viewDidLoad() {
    pinToEdges(*_stage, view());
}

void ContainerController::forwardAppearance() {
    _stage->setAppearance(appearance());
}

} // namespace mirovo
