#include "app/ui/overlays/ProgressHUD.h"

#include "app/ui/controls/ActivityIndicator.h"
#include "app/ui/controls/Label.h"

#include <QVBoxLayout>

namespace mirovo {

namespace {

QWidget* makeContent(const std::optional<QString>& text) {
    if (text) {
        auto* label = new Label(*text, theme::boldFont(16), theme::White);
        label->setPadding(5);
        return label;
    }
    auto* spinner = new ActivityIndicator;
    spinner->setColor(theme::White);
    spinner->setFixedSize(37, 37);
    return spinner;
}

} // namespace

ProgressHUD::ProgressHUD(QWidget& view, const std::optional<QString>& text)
    : Overlay(200ms), _panel(makeDarkPanel(makeContent(text), text ? 10 : 20, this)), _isSpinner(!text) {
    setAttribute(Qt::WA_TransparentForMouseEvents, !_isSpinner);
    attach(view);
}

void ProgressHUD::hideHUDForView(QWidget& view, bool animated) {
    const QObjectList layers = view.children();
    for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer)
        if (auto* overlay = dynamic_cast<ProgressHUD*>(*layer);
            overlay && overlay->isSpinner() && !overlay->isLeaving())
            return overlay->hide(animated);
}

void ProgressHUD::arrange() {
    const QSize panel = darkPanelSize(*_panel, size());
    _panel->setGeometry({QPoint(width() - panel.width(), height() - panel.height()) / 2, panel});
    _panel->setAlpha(presence());
}

View* makeDarkPanel(QWidget* content, int margin, QWidget* parent) {
    if (auto* label = dynamic_cast<Label*>(content)) {
        label->setWordWrap(true);
        label->setAlignment(Qt::AlignCenter);
    }
    auto* panel = new View(parent);
    panel->setBackgroundColor(QColor::fromRgbF(0, 0, 0, 0.8f));
    panel->setBorderRadius(10);
    auto* column = new QVBoxLayout(panel);
    column->setContentsMargins(margin, margin, margin, margin);
    column->addWidget(content);
    return panel;
}

QSize darkPanelSize(QWidget& panel, QSize room) {
    const QSize most = room * 0.8;
    const int width = std::min(panel.layout()->sizeHint().width(), most.width());
    return {width, std::min(fittingHeight(panel, width), most.height())};
}

} // namespace mirovo
