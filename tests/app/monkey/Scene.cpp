#include "tests/app/monkey/Scene.h"

#include "app/shell/meeting/StickerView.h"
#include "app/ui/containers/TabBar.h"
#include "app/ui/controls/ActivityIndicator.h"
#include "app/ui/controls/Carousel.h"
#include "app/ui/controls/StarRatingView.h"
#include "app/ui/controls/TextField.h"
#include "app/ui/controls/TextView.h"
#include "app/ui/overlays/ProgressHUD.h"
#include "app/ui/overlays/Question.h"
#include "app/ui/pickers/PickerWheel.h"
#include "app/ui/tables/TableViewCell.h"
#include "tests/app/support/driver/Sight.h"

#include <cxxabi.h>

namespace mirovo::monkey {

namespace {

template <class... Classes>
bool isOneOf(const QWidget* widget) {
    return (dynamic_cast<const Classes*>(widget) || ...);
}

QString classOf(const QWidget& widget) {
    const std::unique_ptr<char, decltype(&std::free)> name(
        abi::__cxa_demangle(typeid(widget).name(), nullptr, nullptr, nullptr), &std::free);
    return QString(name.get()).section("::", -1);
}

/// The widgets in `outer` that show, in no order. It costs far less than `sight::widgetsIn`.
void collectShown(const QWidget& outer, std::vector<QWidget*>& shown) {
    for (QObject* child : outer.children()) {
        auto* widget = qobject_cast<QWidget*>(child);
        if (widget && widget->isVisible() && widget->geometry().intersects(outer.rect())) {
            shown.push_back(widget);
            collectShown(*widget, shown);
        }
    }
}

std::vector<QWidget*> shownIn(const QWidget& outer) {
    std::vector<QWidget*> shown;
    collectShown(outer, shown);
    return shown;
}

/// Its own text or the first in it, without the counts and times that change from look to look.
QString caption(const QWidget& widget) {
    QString text = sight::textsOf(widget).value(0);
    for (const QWidget* inner : shownIn(widget))
        if (text.isEmpty())
            text = sight::textsOf(*inner).value(0);
    return text.removeIf([](QChar character) { return character.isDigit(); }).left(12);
}

/// The tabs and the minimised room are the same things on whichever screen they show.
bool liesInABar(const QWidget* widget) {
    return widget && (isOneOf<TabBar, StickerView>(widget) || liesInABar(widget->parentWidget()));
}

QString placeOf(const QString& screen, const std::vector<QWidget*>& shown) {
    if (const Question* question = Question::current())
        return screen + '/' + question->texts().cancelButton + question->texts().otherButtons.join("").left(12);
    const auto cover = std::find_if(shown.rbegin(), shown.rend(), [](const QWidget* widget) {
        const auto* overlay = dynamic_cast<const Overlay*>(widget);
        return overlay && !overlay->isLeaving() && !overlay->testAttribute(Qt::WA_TransparentForMouseEvents);
    });
    return cover == shown.rend() ? screen : screen + '/' + classOf(**cover);
}

} // namespace

Scene::Scene(Window& window) : screen(window.visibleViewController()->className()) {
    const std::vector<QWidget*> shown = shownIn(window);
    place = placeOf(screen, shown);
    for (const QWidget* widget : shown) {
        const bool takesText = isOneOf<TextField, TextView>(widget);
        const bool takesTaps = isOneOf<Button, TableViewCell, Carousel, StarRatingView, PickerWheel>(widget);
        if (!(takesText || takesTaps) || !sight::obstacle(*widget).isEmpty())
            continue;
        const QString kind = (liesInABar(widget) ? "bar" : place) + ' ' + classOf(*widget) + ' ' + widget->objectName();
        targets.push_back({takesText ? kind : kind + ' ' + caption(*widget), kind, widget->objectName(),
                           sight::visibleRect(*widget), takesText});
    }
}

bool showsSpinner(Window& window) {
    return std::ranges::any_of(shownIn(window), isOneOf<ActivityIndicator>);
}

} // namespace mirovo::monkey
