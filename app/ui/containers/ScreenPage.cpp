#include "app/ui/containers/ScreenPage.h"

#include "app/ui/screens/Window.h"

#include <QEvent>

namespace mirovo {

ScreenPage::ScreenPage() : _bar(new NavigationBar(this)) {
    setBackgroundColor(theme::Background);
    _bar->installEventFilter(this);
    _bar->backgroundView().installEventFilter(this);
}

void ScreenPage::setContent(QWidget& content, int bottomInset) {
    _content = &content;
    _bottomInset = bottomInset;
    content.setParent(this);
    content.lower();
    content.show();
    arrange();
}

bool ScreenPage::event(QEvent* event) {
    if (event->type() == QEvent::Resize || event->type() == QEvent::LayoutRequest || event->type() == QEvent::Show)
        arrange();
    return View::event(event);
}

bool ScreenPage::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent)
        arrange();
    return false;
}

void ScreenPage::arrange() {
    _bar->resize(width(), NavigationBar::BarHeight);
    const int top = _bar->isHidden() || _bar->isTranslucent() ? 0 : NavigationBar::BarHeight;
    // A page that comes back is arranged before it lies in the window. Were it higher for that moment, a list at its
    // end would move.
    if (const auto* phone = dynamic_cast<const Window*>(window()))
        _windowInset = phone->bottomInsetOf(*this);
    const int bottom = std::max(_bottomInset, _windowInset);
    if (_content)
        _content->setGeometry(0, top, width(), height() - top - bottom);
}

} // namespace mirovo
