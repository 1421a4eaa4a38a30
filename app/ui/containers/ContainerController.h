#pragma once

#include "app/ui/screens/Stage.h"

namespace mirovo {

/// A screen that shows one of its children at a time.
class ContainerController : public ViewController {
public:
    /// The child that shows, or will when the moves under way are over.
    ScreenPtr shownViewController() const { return _shown; }

protected:
    ContainerController();

    void showChild(const ScreenPtr& child, Stage::Motion motion, Completion completion = {});
    /// The widget that stands for a child on the stage.
    virtual QWidget& widgetOf(ViewController& child) { return child.view(); }
    Stage& stage() { return *_stage; }

    void viewDidLoad() override;
    void forwardAppearance() override;

private:
    ScreenPtr _shown;
    std::unique_ptr<Stage> _stage;
};

} // namespace mirovo
