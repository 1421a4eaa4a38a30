#pragma once

#include <QFont>
#include <QPainter>
#include <QTextLayout>

namespace mirovo {

/// How a text is set.
struct TextStyle {
    QFont font;
    Qt::Alignment alignment = Qt::AlignLeft;
    /// 0 for no limit. The last line ends in "…" when the text goes on.
    int maxLines = 0;
    double lineSpacing = 0;
    /// Room that a shortened last line leaves free at its end.
    double ellipsisInset = 0;
    /// Lines are filled to their end, even where that breaks a word.
    bool breaksAnywhere = false;
};

/// A plain text broken into lines for a width. Lines break between words, and inside a word that is too long.
class TextBlock {
public:
    TextBlock(const QString& text, const TextStyle& style, double width);

    int lineCount() const { return _layout.lineCount(); }
    QSize size() const;
    /// Paints with the painter's pen.
    void draw(QPainter& painter, const QPointF& topLeft) const;

private:
    QTextLayout _layout;
    TextStyle _style;
    QSizeF _size;
    QString _shortenedLastLine;
};

/// The height of `text` when it is wrapped at `width`.
int textHeight(const QString& text, const QFont& font, double width, bool breaksAnywhere = false);

} // namespace mirovo
