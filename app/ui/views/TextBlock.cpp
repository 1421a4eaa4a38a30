#include "app/ui/views/TextBlock.h"

#include <QFontMetricsF>

#include <cmath>

namespace mirovo {

TextBlock::TextBlock(const QString& text, const TextStyle& style, double width)
    : _layout(QString(text).remove('\r').replace('\n', QChar::LineSeparator), style.font), _style(style) {
    QTextOption option(style.alignment & Qt::AlignHorizontal_Mask);
    option.setWrapMode(style.breaksAnywhere ? QTextOption::WrapAnywhere : QTextOption::WrapAtWordBoundaryOrAnywhere);
    _layout.setTextOption(option);
    _layout.setCacheEnabled(true);

    QTextLine last;
    _layout.beginLayout();
    while (style.maxLines <= 0 || lineCount() < style.maxLines) {
        QTextLine line = _layout.createLine();
        if (!line.isValid())
            break;
        line.setLineWidth(width);
        line.setPosition({0, last.isValid() ? _size.height() + style.lineSpacing : 0});
        _size = {std::max(_size.width(), line.naturalTextWidth()), line.y() + line.height()};
        last = line;
    }
    _layout.endLayout();

    if (last.isValid() && last.textStart() + last.textLength() < _layout.text().size()) {
        // The added sign makes sure of an ellipsis also where a line break, not the width, ends the line.
        const QString rest = _layout.text().mid(last.textStart()).section(QChar::LineSeparator, 0, 0) + u'…';
        _shortenedLastLine = QFontMetricsF(style.font).elidedText(rest, Qt::ElideRight, width - style.ellipsisInset);
    }
}

QSize TextBlock::size() const {
    return {int(std::ceil(_size.width())), int(std::ceil(_size.height()))};
}

void TextBlock::draw(QPainter& painter, const QPointF& topLeft) const {
    for (int index = 0; index < lineCount(); ++index) {
        const QTextLine line = _layout.lineAt(index);
        if (index + 1 < lineCount() || _shortenedLastLine.isEmpty()) {
            line.draw(&painter, topLeft);
        } else {
            painter.setFont(_style.font);
            painter.drawText(line.rect().translated(topLeft),
                             int(_style.alignment & (Qt::AlignHCenter | Qt::AlignRight)) | Qt::TextSingleLine,
                             _shortenedLastLine);
        }
    }
}

int textHeight(const QString& text, const QFont& font, double width, bool breaksAnywhere) {
    return text.isEmpty() ? 0
                          : TextBlock(text, {.font = font, .breaksAnywhere = breaksAnywhere}, width).size().height();
}

} // namespace mirovo
