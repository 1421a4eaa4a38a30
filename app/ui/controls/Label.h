#pragma once

#include "app/base/Subject.h"
#include "app/ui/theme/Theme.h"
#include "app/ui/views/Styled.h"
#include "app/ui/views/TextBlock.h"

#include <QLabel>

namespace mirovo {

/// Plain text, never read as HTML; what a form's QLabel becomes. It is one line unless it wraps words, and ends in "…"
/// where it doesn't fit. In a form: textColor, numberOfLines, lineSpacing, padding (left and right).
class Label : public QLabel, public Styled {
public:
    explicit Label(QWidget* parent = nullptr);
    Label(const QString& text, const QFont& font, const QColor& color, QWidget* parent = nullptr);

    void setText(const QString& text);
    /// The present text, then every new one.
    Signal<QString> textSignal() const;

    QColor textColor() const { return _textColor; }
    void setTextColor(const QColor& color) { change(_textColor, color); }
    /// 0 for as many as the text needs.
    void setNumberOfLines(int count);
    double lineSpacing() const { return _lineSpacing; }
    void setLineSpacing(double spacing);
    void setPadding(int padding) { setContentsMargins(padding, 0, padding, 0); }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    int heightForWidth(int width) const override;
    bool setFormProperty(const FormProperty& property) override;
    QStringList shownTexts() const override { return {text()}; }

protected:
    virtual TextStyle textStyle() const;
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;
    void styleChanged();

private:
    const TextBlock& blockFor(int width) const;

    QColor _textColor = theme::PrimaryText;
    int _numberOfLines = 0;
    double _lineSpacing = 0;
    Subject<QString> _textChanges;

    // Setting a text is the costly part of a frame, so the last results are kept.
    using BlockKey = std::tuple<QString, int, Qt::Alignment, bool>;
    mutable std::optional<TextBlock> _block;
    mutable BlockKey _blockKey;
    mutable std::optional<std::pair<QString, QSize>> _natural;
};

} // namespace mirovo
