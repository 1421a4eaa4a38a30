#include "app/ui/overlays/Alert.h"

#include "app/ui/screens/Window.h"
#include "app/ui/views/Hairline.h"

namespace mirovo {

Alert::Alert(const Texts& texts, std::function<void(int)> onAnswer)
    : Question(texts, 180ms, std::move(onAnswer)), _card(makeCard(this)) {
    auto* column = static_cast<QBoxLayout*>(_card->layout());
    if (QWidget* heading = makeHeading(theme::boldFont(17), theme::PrimaryText)) {
        column->addWidget(heading);
        column->addWidget(new Hairline);
    }
    column->addLayout(makeButtons());
    attach(keyWindow());
}

void Alert::show(const QString& title, const QString& message, const QString& button) {
    ask({title, message, button}).start();
}

void Alert::show(const QString& title, const Error& error, const QString& button) {
    show(title, error.displayText(), button);
}

Handler<Error> Alert::reporter(const QString& title, const QString& button) {
    return [title, button](const Error& error) { show(title, error, button); };
}

Signal<int> Alert::ask(const Texts& texts) {
    return Signal<int>([texts](const Sink<int>& sink) {
        new Alert(texts, [sink](int index) { sink.succeed(index); });
        openNext();
    });
}

Signal<Unit> Alert::confirm(const QString& title, const QString& message, const QString& cancel,
                            const QString& action) {
    return ask({title, message, cancel, {action}}).filter([](int index) { return index == 1; }).toUnit();
}

void Alert::openNext() {
    Alert* next = nullptr;
    for (QObject* layer : keyWindow().children()) {
        auto* alert = dynamic_cast<Alert*>(layer);
        if (!alert || alert->isLeaving())
            continue;
        if (!alert->isHidden())
            return;
        next = next ? next : alert;
    }
    if (next)
        next->open();
}

void Alert::answer(int index) {
    Question::answer(index);
    openNext();
}

void Alert::arrange() {
    constexpr int CardWidth = 272;
    const int cardHeight = fittingHeight(*_card, CardWidth);
    _card->setGeometry((width() - CardWidth) / 2, (height() - cardHeight) / 2, CardWidth, cardHeight);
    _card->setAlpha(presence());
    dim();
}

QBoxLayout* Alert::makeButtons() {
    QList<int> order;
    for (int index = 1; index <= texts().otherButtons.size(); ++index)
        order << index;
    const bool sideBySide = order.size() + hasCancelButton() == 2;
    if (hasCancelButton())
        order.insert(sideBySide ? 0 : order.size(), 0);

    auto* buttons = new QBoxLayout(sideBySide ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
    for (const int index : order) {
        if (index != order.first() && sideBySide) {
            auto* line = new View;
            line->setFixedWidth(1);
            line->setBackgroundColor(theme::Background);
            buttons->addWidget(line);
        } else if (index != order.first()) {
            buttons->addWidget(new Hairline);
        }
        Button* button = makeButton(index, 46);
        button->setBold(index == order.last());
        buttons->addWidget(button, 1);
    }
    return buttons;
}

} // namespace mirovo
