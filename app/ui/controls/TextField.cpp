#include "app/ui/controls/TextField.h"

#include "app/ui/views/Geometry.h"

#include <QFocusEvent>

namespace mirovo {

namespace {

/// Another window, or the field's own menu, has the keyboard only for a while.
bool isInterruption(const QFocusEvent& event) {
    return event.reason() == Qt::ActiveWindowFocusReason || event.reason() == Qt::PopupFocusReason;
}

} // namespace

TextField::TextField(QWidget* parent) : QLineEdit(parent), Styled(*static_cast<QWidget*>(this)) {
    setFrame(false);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    QPalette clear = palette();
    clear.setColor(QPalette::Base, Qt::transparent);
    setPalette(clear);

    // Qt announces an edit of the user's as edited, then as changed.
    connect(this, &QLineEdit::textEdited, [this] { _edited = true; });
    connect(this, &QLineEdit::textChanged, [this] {
        if (std::exchange(_edited, false))
            return reviewEdit();
        _accepted = text();
        if (!hasFocus())
            home(false);
    });
    connect(this, &QLineEdit::returnPressed, [this] { _submitted.send(); });
}

Signal<QString> TextField::textSignal() const {
    return Signal<QString>::defer([self = QPointer<const TextField>(this)] {
        return self ? self->_edits.startWith(self->text()) : Signal<QString>::empty();
    });
}

void TextField::setLengthLimit(int limit) {
    setShouldChange([this, limit](const QString& proposed) {
        return proposed.size() <= limit || proposed.size() < _accepted.size();
    });
}

void TextField::setTextColor(const QColor& color) {
    QPalette colored = palette();
    colored.setColor(QPalette::PlaceholderText, colored.color(QPalette::PlaceholderText));
    colored.setColor(QPalette::Text, color);
    setPalette(colored);
}

void TextField::setRightView(QWidget* view) {
    delete std::exchange(_rightView, view);
    if (view) {
        view->setParent(this);
        view->show();
    }
    placeRightView();
}

bool TextField::setFormProperty(const FormProperty& property) {
    return property.set("textColor", this, &TextField::setTextColor) ||
           property.set("lengthLimit", this, &TextField::setLengthLimit) ||
           property.set("padding", this, &TextField::setPadding) || Styled::setFormProperty(property);
}

bool TextField::event(QEvent* event) {
    if (event->type() == QEvent::Resize || event->type() == QEvent::LayoutRequest || event->type() == QEvent::Show)
        placeRightView();
    return QLineEdit::event(event);
}

// At rest a text that is too long shows its beginning; editing goes on at its end. Qt selects all of a field that is
// reached by the tab key, and the next letter would replace it. That is what a password needs, since nobody can mend a
// mistake among its dots.
void TextField::focusInEvent(QFocusEvent* event) {
    QLineEdit::focusInEvent(event);
    if (isInterruption(*event))
        return;
    echoMode() == Password ? selectAll() : end(false);
    _selectsAtRelease = event->reason() == Qt::MouseFocusReason;
}

void TextField::focusOutEvent(QFocusEvent* event) {
    QLineEdit::focusOutEvent(event);
    _selectsAtRelease = false;
    if (!isInterruption(*event))
        home(false);
}

void TextField::mouseDoubleClickEvent(QMouseEvent* event) {
    QLineEdit::mouseDoubleClickEvent(event);
    _selectsAtRelease = true;
}

// Each tap also puts the cursor among the dots, and one that slips selects a few of them.
void TextField::mouseReleaseEvent(QMouseEvent* event) {
    QLineEdit::mouseReleaseEvent(event);
    if (std::exchange(_selectsAtRelease, false) && echoMode() == Password)
        selectAll();
}

void TextField::paintEvent(QPaintEvent* event) {
    {
        QPainter painter(this);
        paintBackground(painter);
        paintBorder(painter);
    }
    QLineEdit::paintEvent(event);
}

void TextField::placeRightView() {
    QSize size(0, 0);
    if (_rightView) {
        size = _rightView->sizeHint().expandedTo(_rightView->minimumSize()).boundedTo(_rightView->maximumSize());
        _rightView->setGeometry({{contentsRect().right() + 1 - size.width(), (height() - size.height()) / 2}, size});
    }
    if (textMargins().right() != size.width())
        setTextMargins(textMargins().left(), 0, size.width(), 0);
}

void TextField::reviewEdit() {
    if (_allows && !_allows(text())) {
        const int cursor = cursorPosition() - int(text().size() - _accepted.size());
        setText(QString(_accepted));
        setCursorPosition(cursor);
        return;
    }
    _accepted = text();
    _edits.send(text());
}

} // namespace mirovo
