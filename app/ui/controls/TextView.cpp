#include "app/ui/controls/TextView.h"

namespace mirovo {

TextView::TextView(QWidget* parent) : QPlainTextEdit(parent), Styled(*static_cast<QWidget*>(this)) {
    setFrameShape(QFrame::NoFrame);
    setContextMenuPolicy(Qt::NoContextMenu);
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

// At rest a long text shows its beginning; editing goes on at its end, unless a tap chooses the place.
void TextView::focusInEvent(QFocusEvent* event) {
    QPlainTextEdit::focusInEvent(event);
    if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::MouseFocusReason)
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
