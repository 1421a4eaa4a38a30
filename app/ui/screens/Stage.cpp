#include "app/ui/screens/Stage.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace mirovo {

namespace {

constexpr MainQueue::Duration MoveDuration = 320ms;
constexpr double Parallax = 0.3;
constexpr double DeepestShade = 0.18;

} // namespace

Stage::Stage(WidgetOf widgetOf) : _widgetOf(std::move(widgetOf)), _shade(new View(this)), _shield(new View(this)) {
    _shade->hide();
    _shield->hide();
}

Stage::~Stage() {
    // The widgets belong to their screens.
    for (const Actor& actor : {_current, _leaving})
        if (actor.widget && actor.widget->parent() == this)
            actor.widget->setParent(nullptr);
}

void Stage::show(ScreenPtr screen, Motion motion, std::function<void()> completion) {
    _waiting.push_back({std::move(screen), motion, std::move(completion)});
    proceed();
}

void Stage::setAppearance(Appearance appearance) {
    _appearance = appearance;
    {
        const QScopedValueRollback inHooks(_inHooks, true);
        mount();
        if (const ScreenPtr screen = _current.screen)
            screen->setAppearance(appearance);
    }
    proceed();
}

void Stage::beginSwipe(ScreenPtr screen, Motion motion, std::function<void()> completion) {
    _waiting.push_back({std::move(screen), motion, std::move(completion), true});
    proceed();
}

void Stage::setProgress(double progress) {
    _progress = progress;
    place();
}

void Stage::endSwipe(bool finish) {
    if (!_move || !std::exchange(_move->swiped, false))
        return;
    if (!finish) {
        std::swap(_current, _leaving);
        _move->motion = _move->motion == Motion::Forward ? Motion::Reverse : Motion::Forward;
        _progress = 1 - _progress;
        const QScopedValueRollback inHooks(_inHooks, true);
        announce();
    }
    animateRest();
    proceed();
}

void Stage::resizeEvent(QResizeEvent*) {
    place();
}

void Stage::proceed() {
    if (_inHooks)
        return;
    const QScopedValueRollback inHooks(_inHooks, true);
    while (_move ? isMoveOver() : !_waiting.empty()) {
        if (_move) {
            finish();
        } else {
            Move next = std::move(_waiting.front());
            _waiting.pop_front();
            begin(std::move(next));
        }
    }
}

bool Stage::isMoveOver() const {
    const auto isImmediate = [](const Move& move) { return move.motion == Motion::None; };
    return (!_move->swiped && !_animation.isRunning()) || _appearance != Appearance::Visible ||
           std::any_of(_waiting.begin(), _waiting.end(), isImmediate);
}

void Stage::begin(Move move) {
    _move = std::move(move);
    _progress = 0;
    if (_move->screen == _current.screen)
        return;
    _leaving = std::exchange(_current, {_move->screen, {}});
    if (_leaving.widget)
        endEditing(*_leaving.widget);
    mount();
    announce();
    if (_move->motion != Motion::None && !_move->swiped && _leaving.widget)
        animateRest();
}

void Stage::announce() {
    if (_leaving.screen)
        _leaving.screen->setAppearance(Appearance::Disappearing);
    if (_current.screen)
        _current.screen->setAppearance(_appearance == Appearance::Visible ? Appearance::Appearing : _appearance);
}

void Stage::animateRest() {
    _animation.start(
        _progress, 1, MoveDuration, [this](double progress) { setProgress(progress); }, [this] { proceed(); });
}

void Stage::finish() {
    _animation.stop();
    const Move move = *std::exchange(_move, {});
    const Actor left = std::exchange(_leaving, {});
    if (left.widget && left.widget->parent() == this)
        left.widget->setParent(nullptr);
    place();
    if (left.screen) {
        left.screen->setAppearance(Appearance::Hidden);
        // One of its own handlers may have asked for the move.
        MainQueue::post(_releases, [kept = left.screen] {});
    }
    if (_current.screen)
        _current.screen->setAppearance(_appearance);
    if (move.completion)
        move.completion();
}

void Stage::mount() {
    if (!_current.screen || _current.widget || _appearance == Appearance::Hidden)
        return;
    _current.widget = &_widgetOf(*_current.screen);
    _current.widget->setParent(this);
    place();
    _current.widget->show();
}

void Stage::place() {
    const Motion motion = _move && _leaving.widget ? _move->motion : Motion::None;
    const double done = _progress;
    const double rest = 1 - done;
    // Where the coming and the leaving screen stand, in widths and heights of the stage.
    const std::pair<QPointF, QPointF> offsets[] = {{{}, {}},
                                                   {{rest, 0}, {-Parallax * done, 0}},
                                                   {{-Parallax * rest, 0}, {done, 0}},
                                                   {{0, rest}, {}},
                                                   {{}, {0, done}},
                                                   {{rest, 0}, {-done, 0}},
                                                   {{-rest, 0}, {done, 0}}};
    const auto put = [this](QWidget* widget, QPointF offset) {
        if (widget)
            widget->setGeometry(rect().translated(qRound(offset.x() * width()), qRound(offset.y() * height())));
    };
    put(_current.widget, offsets[int(motion)].first);
    put(_leaving.widget, offsets[int(motion)].second);

    const bool comesOver = motion == Motion::Push || motion == Motion::Cover;
    const bool leavesOver = motion == Motion::Pop || motion == Motion::Uncover;
    _shade->setVisible(comesOver || leavesOver);
    _shield->setVisible(motion != Motion::None);
    if (motion == Motion::None)
        return;
    _shade->setBackgroundColor(QColor::fromRgbF(0, 0, 0, float(DeepestShade * (comesOver ? done : rest))));
    put(_shade, {});
    put(_shield, {});
    for (QWidget* layer : QList<QWidget*>{_shade, leavesOver ? _leaving.widget : _current.widget, _shield})
        if (layer)
            layer->raise();
}

} // namespace mirovo
