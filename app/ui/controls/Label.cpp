#include "app/ui/controls/Label.h"

#include <QEvent>

namespace mirovo {

namespace {

constexpr int UnboundedWidth = 1 << 20;

} // namespace

Label::Label(QWidget* parent) : QLabel(parent), Styled(*static_cast<QWidget*>(this)) {
    setTextFormat(Qt::PlainText);
    setTextInteractionFlags(Qt::NoTextInteraction);
}

Label::Label(const QString& text, const QFont& font, const QColor& color, QWidget* parent) : Label(parent) {
    setFont(font);
    setTextColor(color);
    setText(text);
}

void Label::setText(const QString& text) {
    QLabel::setText(text);
    _textChanges.send(text);
}

Signal<QString> Label::textSignal() const {
    return Signal<QString>::defer([self = QPointer<const Label>(this)] {
        return self ? self->_textChanges.startWith(self->text()) : Signal<QString>::empty();
    });
}

void Label::setNumberOfLines(int count) {
    _numberOfLines = count;
    setWordWrap(count != 1);
    styleChanged();
}

void Label::setLineSpacing(double spacing) {
    _lineSpacing = spacing;
    styleChanged();
}

QSize Label::sizeHint() const {
    if (!_natural || _natural->first != text())
        _natural = {text(), blockFor(UnboundedWidth).size()};
    return _natural->second.grownBy(contentsMargins());
}

QSize Label::minimumSizeHint() const {
    // Long texts give way, so that a short caption beside one stays whole.
    constexpr int KeptCharacters = 6;
    const int kept = KeptCharacters * fontInfo().pixelSize() + 1;
    return sizeHint().boundedTo(QSize(kept, fontMetrics().height() + 1).grownBy(contentsMargins()));
}

int Label::heightForWidth(int width) const {
    const QMargins margins = contentsMargins();
    return blockFor(width - margins.left() - margins.right()).size().grownBy(margins).height();
}

bool Label::setFormProperty(const FormProperty& property) {
    return property.set("textColor", this, &Label::setTextColor) ||
           property.set("numberOfLines", this, &Label::setNumberOfLines) ||
           property.set("lineSpacing", this, &Label::setLineSpacing) ||
           property.set("padding", this, &Label::setPadding) || Styled::setFormProperty(property);
}

TextStyle Label::textStyle() const {
    return {.font = font(),
            .alignment = alignment(),
            .maxLines = wordWrap() ? _numberOfLines : 1,
            .lineSpacing = _lineSpacing};
}

void Label::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    paintBackground(painter);
    const QRect room = contentsRect();
    const TextBlock& block = blockFor(room.width());
    const int spare = room.height() - block.size().height();
    const int down = alignment() & Qt::AlignTop ? 0 : alignment() & Qt::AlignBottom ? spare : spare / 2;
    painter.setPen(_textColor);
    block.draw(painter, room.topLeft() + QPoint(0, block.lineCount() > 1 ? std::max(down, 0) : down));
    paintBorder(painter);
}

void Label::changeEvent(QEvent* event) {
    if (event->type() == QEvent::FontChange)
        styleChanged();
    QLabel::changeEvent(event);
}

void Label::styleChanged() {
    _block.reset();
    _natural.reset();
    updateGeometry();
    update();
}

const TextBlock& Label::blockFor(int width) const {
    if (BlockKey key{text(), width, alignment(), wordWrap()}; !_block || key != _blockKey) {
        _block.emplace(text(), textStyle(), width);
        _blockKey = std::move(key);
    }
    return *_block;
}

} // namespace mirovo
