#include "app/ui/overlays/Question.h"

#include "app/ui/controls/Label.h"
#include "app/ui/screens/Window.h"

#include <QVBoxLayout>

namespace mirovo {

Question::Question(Texts texts, MainQueue::Duration duration, std::function<void(int)> onAnswer)
    : Overlay(duration), _texts(std::move(texts)), _onAnswer(std::move(onAnswer)) {}

Question* Question::current() {
    Question* front = nullptr;
    for (QObject* layer : keyWindow().children())
        if (auto* question = dynamic_cast<Question*>(layer);
            question && !question->isHidden() && !question->isLeaving())
            front = question;
    return front;
}

void Question::cancel() {
    hasCancelButton() ? answer(0) : takeOnlyButton();
}

void Question::takeOnlyButton() {
    if (_texts.otherButtons.size() + hasCancelButton() == 1)
        answer(hasCancelButton() ? 0 : 1);
}

void Question::open() {
    keyWindow().setFocus();
    appear(true);
}

void Question::answer(int index) {
    if (isLeaving())
        return;
    disappear(true);
    _onAnswer(index);
}

Button* Question::makeButton(int index, int height) {
    auto* button = new Button(index == 0 ? _texts.cancelButton : _texts.otherButtons[index - 1]);
    button->setFontSize(17);
    button->setFixedHeight(height);
    button->setPadding(8);
    button->tapped().subscribe(button, [this, index] { answer(index); });
    return button;
}

QWidget* Question::makeHeading(const QFont& titleFont, const QColor& titleColor) const {
    const QString title = _texts.title.trimmed();
    const QString message = _texts.message.trimmed();
    if (title.isEmpty() && message.isEmpty())
        return nullptr;

    auto* heading = new View;
    auto* column = new QVBoxLayout(heading);
    column->setContentsMargins(18, 18, 18, 18);
    column->setSpacing(6);
    const auto add = [column](const QString& text, const QFont& font, const QColor& color, int lines) {
        if (text.isEmpty())
            return;
        auto* label = new Label(text, font, color);
        label->setAlignment(Qt::AlignCenter);
        label->setNumberOfLines(lines);
        column->addWidget(label);
    };
    // However long a server's text is, the buttons stay in the window.
    add(title, titleFont, titleColor, 3);
    add(message, theme::font(14), title.isEmpty() ? theme::PrimaryText : theme::SecondaryText, 12);
    return heading;
}

View* Question::makeCard(QWidget* parent) {
    auto* card = new View(parent);
    card->setBackgroundColor(theme::White);
    card->setBorderRadius(13);
    new QVBoxLayout(card);
    return card;
}

void Question::dim() {
    setBackgroundColor(QColor::fromRgbF(0, 0, 0, float(0.4 * presence())));
}

} // namespace mirovo
