#pragma once

#include "app/base/Subject.h"
#include "app/ui/views/Styled.h"

#include <QPlainTextEdit>

namespace mirovo {

/// Several lines of input, without a frame; what a form's QPlainTextEdit becomes. In a form: textColor.
class TextView : public QPlainTextEdit, public Styled {
public:
    explicit TextView(QWidget* parent = nullptr);

    QString text() const { return toPlainText(); }
    void setText(const QString& text) { setPlainText(text); }
    /// The present text, then the text after every change, by the user or by code.
    Signal<QString> textSignal() const;
    void setTextColor(const QColor& color);

    bool setFormProperty(const FormProperty& property) override;
    QStringList shownTexts() const override { return {text().isEmpty() ? placeholderText() : text()}; }

protected:
    void focusInEvent(QFocusEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    Subject<QString> _changes;
};

} // namespace mirovo
