#include "app/ui/controls/LPLabel.h"

#include <cmath>

namespace mirovo {

LPLabel::LPLabel(QWidget* parent) : Label(parent) {
    setWordWrap(true);
    setAlignment(Qt::AlignLeft | Qt::AlignTop);
}

void LPLabel::setCharacterSpacing(double spacing) {
    _characterSpacing = int(spacing);
    styleChanged();
}

void LPLabel::setMaxLineCount(int count) {
    _maxLineCount = count;
    styleChanged();
}

int LPLabel::heightForWidth(int width) const {
    return text().isEmpty() || _maxLineCount <= 0 ? 0 : Label::heightForWidth(width);
}

bool LPLabel::setFormProperty(const FormProperty& property) {
    return property.set("characterSpacing", this, &LPLabel::setCharacterSpacing) ||
           property.set("maxLineCount", this, &LPLabel::setMaxLineCount) || Label::setFormProperty(property);
}

TextStyle LPLabel::textStyle() const {
    TextStyle style = Label::textStyle();
    style.font.setLetterSpacing(QFont::AbsoluteSpacing, _characterSpacing);
    if (!(alignment() & (Qt::AlignHCenter | Qt::AlignRight)))
        style.alignment = Qt::AlignJustify;
    style.maxLines = _maxLineCount;
    style.lineSpacing = std::ceil(lineSpacing());
    style.ellipsisInset = 20;
    return style;
}

void LPLabel::paintEvent(QPaintEvent* event) {
    if (_maxLineCount > 0)
        Label::paintEvent(event);
}

} // namespace mirovo
