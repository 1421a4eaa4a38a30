#include "app/ui/controls/TextView.h"

#include <algorithm>
#include <array>

namespace mirovo {

TextView::TextView(QWidget* parent) : QPlainTextEdit(parent), Styled(*static_cast<QWidget*>(this)) {
    setFrameShape(QFrame::NoFrame);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setTabChangesFocus(true);
    viewport()->setAutoFillBackground(false);
    document()->setDocumentMargin(8);
    connect(this, &QPlainTextEdit::textChanged, [this] { _changes.send(text()); });
}

Signal<QString> TextView::textSignal() const {
    return Signal<QString>::defer([self = QPointer<const TextView>(this)] {
        return self ? self->_changes.startWith(self->text()) : Signal<QString>::empty();
    });
}

void TextView::setTextColor(const QColor& color) {
    QPalette colored = palette();
    colored.setColor(QPalette::Text, color);
    setPalette(colored);
}

bool TextView::setFormProperty(const FormProperty& property) {
    return property.set("textColor", this, &TextView::setTextColor) || Styled::setFormProperty(property);
}

// At rest a long text shows its beginning; editing goes on at its end, unless a tap chooses the place. After another
// window or the text's own menu it goes on where it was.
void TextView::focusInEvent(QFocusEvent* event) {
    QPlainTextEdit::focusInEvent(event);
    constexpr std::array Keeping{Qt::MouseFocusReason, Qt::ActiveWindowFocusReason, Qt::PopupFocusReason};
    if (!std::ranges::count(Keeping, event->reason()))
        moveCursor(QTextCursor::End);
}

void TextView::paintEvent(QPaintEvent* event) {
    {
        QPainter painter(viewport());
        paintBackground(painter);
        paintBorder(painter);
    }
    QPlainTextEdit::paintEvent(event);
}

} // namespace mirovo
