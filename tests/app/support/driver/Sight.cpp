#include "tests/app/support/driver/Sight.h"

#include "app/ui/controls/Label.h"

namespace mirovo {

QList<QWidget*> sight::widgetsIn(QWidget& root) {
    QList<QWidget*> widgets = root.findChildren<QWidget*>();
    widgets.removeIf([](const QWidget* widget) { return !widget->isVisible(); });
    const auto place = [&root](const QWidget* widget) {
        const QPoint left = widget->mapTo(&root, QPoint(0, widget->height() / 2));
        return std::pair((left.y() + 4) / 8, left.x());
    };
    std::stable_sort(widgets.begin(), widgets.end(),
                     [&](const QWidget* a, const QWidget* b) { return place(a) < place(b); });
    return widgets;
}

QRect sight::visibleRect(const QWidget& widget) {
    QRect visible(widget.mapTo(widget.window(), QPoint()), widget.size());
    for (const QWidget* outer = widget.parentWidget(); outer; outer = outer->parentWidget())
        visible &= QRect(outer->mapTo(widget.window(), QPoint()), outer->size());
    return visible;
}

QStringList sight::textsOf(const QWidget& widget) {
    const auto* styled = dynamic_cast<const Styled*>(&widget);
    QStringList texts = styled ? styled->shownTexts() : QStringList();
    texts.removeIf([](const QString& text) { return text.trimmed().isEmpty(); });
    return texts;
}

QStringList sight::textsIn(QWidget& root) {
    QStringList texts;
    for (const QWidget* widget : widgetsIn(root))
        if (!visibleRect(*widget).isEmpty())
            texts += textsOf(*widget);
    return texts;
}

QList<QWidget*> sight::matches(QWidget& root, const QString& target) {
    QList<QWidget*> widgets = widgetsIn(root);
    widgets.removeIf(
        [&](const QWidget* widget) { return widget->objectName() != target && !textsOf(*widget).contains(target); });
    std::stable_partition(widgets.begin(), widgets.end(),
                          [](const QWidget* widget) { return !dynamic_cast<const Label*>(widget); });
    return widgets;
}

QString sight::obstacle(const QWidget& widget) {
    const QRect visible = visibleRect(widget);
    if (visible.isEmpty())
        return "is out of sight";
    const QWidget* hit = widget.window()->childAt(visible.center());
    if (hit != &widget && !widget.isAncestorOf(hit))
        return "is covered";
    return widget.isEnabled() ? QString() : "is disabled";
}

} // namespace mirovo
