#include "app/ui/overlays/ActionSheet.h"

#include "app/ui/screens/Window.h"
#include "app/ui/views/Hairline.h"

#include <QVBoxLayout>

namespace mirovo {

namespace {

constexpr int Gap = 8;

} // namespace

ActionSheet::ActionSheet(const Texts& texts, QWidget* accessory, std::function<void(int)> onAnswer)
    : Question(texts, 260ms, std::move(onAnswer)), _cards(new View(this)) {
    // Many choices move closer together, so that all fit a small window.
    const int buttonHeight = std::clamp((screenSize().height() - 90) / int(texts.otherButtons.size() + 1), 30, 52);
    QList<QWidget*> parts{makeHeading(theme::font(13), theme::HintText), accessory};
    parts.removeAll(nullptr);
    for (int index = 1; index <= texts.otherButtons.size(); ++index)
        parts << makeButton(index, buttonHeight);

    auto* column = new QVBoxLayout(_cards);
    column->setContentsMargins(Gap, 0, Gap, Gap);
    column->setSpacing(Gap);
    View* choices = makeCard();
    column->addWidget(choices);
    for (QWidget* part : parts) {
        if (part != parts.first())
            choices->layout()->addWidget(new Hairline);
        choices->layout()->addWidget(part);
    }
    if (hasCancelButton()) {
        Button* cancel = makeButton(0, buttonHeight);
        cancel->setBold(true);
        cancel->setBackgroundColor(theme::White);
        cancel->setBorderRadius(choices->borderRadius());
        column->addWidget(cancel);
    }
    attach(keyWindow());
    open();
}

Signal<int> ActionSheet::ask(const Texts& texts, QWidget* accessory) {
    return Signal<int>([texts, accessory = QPointer(accessory)](const Sink<int>& sink) {
        new ActionSheet(texts, accessory, [sink](int index) { sink.succeed(index); });
    });
}

Signal<int> ActionSheet::choose(const QStringList& choices) {
    return ask({.cancelButton = "取消", .otherButtons = choices})
        .filter([](int index) { return index != 0; })
        .map([](int index) { return index - 1; });
}

void ActionSheet::arrange() {
    const int cardsHeight = fittingHeight(*_cards, width());
    _cards->setGeometry(0, height() - qRound(cardsHeight * presence()), width(), cardsHeight);
    dim();
}

void ActionSheet::tapped(QPoint position) {
    if (!_cards->geometry().contains(position))
        answer(0);
}

} // namespace mirovo
