#include "app/ui/containers/NavigationBar.h"

#include "app/ui/pictures/Images.h"

#include <QCoreApplication>
#include <QEvent>

namespace mirovo {

NavigationBar::NavigationBar(QWidget* parent)
    : View(parent), _background(new ImageView), _title(new Label({}, theme::boldFont(18), theme::White, this)),
      _back(makeButton({}, "icn_back", {})) {
    setFixedHeight(BarHeight);
    _background->setContentMode(ContentMode::ScaleToFill);
    setBackgroundImage({});
    pinToEdges(*_background, *this);
    _background->lower();
    _title->setAlignment(Qt::AlignCenter);
    _back->setObjectName("backButton");
}

void NavigationBar::setTitle(const QString& title) {
    _title->setText(title);
    arrange();
}

void NavigationBar::setTitleView(QWidget* view) {
    if (_titleView && _titleView != view)
        removeFromSuperview(*_titleView);
    _titleView = view;
    _title->setVisible(!view);
    if (view) {
        view->setParent(this);
        view->show();
    }
    arrange();
}

Button& NavigationBar::setLeftButton(const QString& title, const QString& imageName, std::function<void()> action) {
    if (_left)
        removeFromSuperview(*_left);
    _left = makeButton(title, imageName, std::move(action));
    arrange();
    return *_left;
}

Button& NavigationBar::addRightButton(const QString& title, const QString& imageName, std::function<void()> action) {
    _right << makeButton(title, imageName, std::move(action));
    arrange();
    return *_right.last();
}

void NavigationBar::setHidesBackButton(bool hides) {
    _hidesBackButton = hides;
    arrange();
}

void NavigationBar::setBackgroundImage(const QImage& image) {
    _background->setImage(image);
    _background->setBackgroundColor(image.isNull() ? theme::Accent : theme::Clear);
}

void NavigationBar::setTranslucent(bool translucent) {
    _translucent = translucent;
    QCoreApplication::postEvent(parentWidget(), new QEvent(QEvent::LayoutRequest));
}

void NavigationBar::setPreviousBar(const NavigationBar* previous) {
    _hasWayBack = previous;
    _back->setTitle(previous ? previous->backButtonTitle().trimmed() : QString());
    arrange();
}

bool NavigationBar::event(QEvent* event) {
    // While it is hidden, Qt sends no request for a layout.
    if (event->type() == QEvent::Resize || event->type() == QEvent::LayoutRequest || event->type() == QEvent::Show)
        arrange();
    return View::event(event);
}

Button* NavigationBar::makeButton(const QString& title, const QString& imageName, std::function<void()> action) {
    auto* button = new Button(title, this);
    button->setObjectName(imageName);
    button->setFontSize(16);
    button->setPadding(theme::Margin);
    button->setImage(tinted(imageNamed(imageName), theme::White));
    button->setTitleColor(theme::White);
    button->setTitleColor(QColor::fromRgbF(1, 1, 1, 0.45f), Button::Disabled);
    if (action)
        button->tapped().subscribe(button, std::move(action));
    button->show();
    return button;
}

void NavigationBar::arrange() {
    _back->setVisible(_hasWayBack && !_hidesBackButton && !_left);
    int left = theme::Margin;
    if (Button* button = _left ? _left : _back; !button->isHidden()) {
        left = button->sizeHint().width();
        button->setGeometry(0, 0, left, BarHeight);
    }
    int right = 0;
    for (Button* button : _right) {
        if (button->isHidden())
            continue;
        right += button->sizeHint().width();
        button->setGeometry(width() - right, 0, button->sizeHint().width(), BarHeight);
    }

    // In the middle of the bar where there is room, else in the middle of what is left.
    const int room = std::max(0, width() - left - std::max(right, theme::Margin));
    QWidget* middle = _titleView ? _titleView.get() : _title;
    QSize size = middle->sizeHint().expandedTo(middle->minimumSize());
    if (middle->sizePolicy().expandingDirections() & Qt::Horizontal)
        size.setWidth(room);
    size = size.boundedTo(middle->maximumSize()).boundedTo({room, BarHeight});
    const int x = std::clamp((width() - size.width()) / 2, left, left + room - size.width());
    middle->setGeometry({{x, (BarHeight - size.height()) / 2}, size});
}

} // namespace mirovo
