#pragma once

#include "app/ui/screens/ViewController.h"
#include "app/ui/views/Animation.h"

#include <deque>

namespace mirovo {

/// The area of a container that shows one screen at a time, and the moves from one to the next. Moves happen in the
/// order in which they were asked for, each with its screens' appearance hooks; one without motion hurries all before
/// it. While the container is hidden, no view is loaded. During a move nothing on the stage can be touched.
class Stage : public View {
public:
    enum class Motion { None, Push, Pop, Cover, Uncover, Forward, Reverse };
    /// The widget that stands for a screen.
    using WidgetOf = std::function<QWidget&(ViewController&)>;

    explicit Stage(WidgetOf widgetOf = &ViewController::view);
    ~Stage() override;

    void show(ScreenPtr screen, Motion motion, std::function<void()> completion = {});
    /// The container's own appearance.
    void setAppearance(Appearance appearance);
    bool isMoving() const { return _move.has_value(); }

    /// A sideways move that a finger drives: begin it, set its progress from 0 to 1, then let it finish or fall back.
    void beginSwipe(ScreenPtr screen, Motion motion, std::function<void()> completion);
    void setProgress(double progress);
    void endSwipe(bool finish);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    struct Actor {
        ScreenPtr screen;
        QPointer<QWidget> widget;
    };
    struct Move {
        ScreenPtr screen;
        Motion motion;
        std::function<void()> completion;
        bool swiped = false;
    };

    void proceed();
    bool isMoveOver() const;
    void begin(Move move);
    void finish();
    void announce();
    void animateRest();
    void mount();
    void place();

    WidgetOf _widgetOf;
    Appearance _appearance = Appearance::Hidden;
    Actor _current;
    Actor _leaving;
    std::optional<Move> _move;
    std::deque<Move> _waiting;
    double _progress = 0;
    bool _inHooks = false;
    View* _shade;
    View* _shield;
    Animation _animation;
    DisposeBag _releases;
};

} // namespace mirovo
