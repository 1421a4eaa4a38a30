#pragma once

#include "app/base/Subject.h"
#include "app/ui/views/Styled.h"

#include <QLineEdit>
#include <QPointer>

namespace mirovo {

/// One line of input, without a frame; what a form's QLineEdit becomes. In a form: textColor, lengthLimit, padding.
class TextField : public QLineEdit, public Styled {
public:
    explicit TextField(QWidget* parent = nullptr);

    /// The present text, then the text after each of the user's edits; `setText` sends nothing.
    Signal<QString> textSignal() const;
    /// The return key.
    Signal<Unit> submitted() const { return _submitted; }

    /// Asked with the text that an edit of the user's would leave; false refuses the edit whole.
    void setShouldChange(std::function<bool(const QString& proposed)> allows) { _allows = std::move(allows); }
    /// Refuses whole every edit that would make the text longer than `limit`; deleting is always possible.
    void setLengthLimit(int limit);

    void setTextColor(const QColor& color);
    void setPadding(int padding) { setContentsMargins(padding, 0, padding, 0); }
    /// Takes a view that always shows at the right end, at its own size.
    void setRightView(QWidget* view);

    bool setFormProperty(const FormProperty& property) override;
    QStringList shownTexts() const override { return {text().isEmpty() ? placeholderText() : displayText()}; }

protected:
    bool event(QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void placeRightView();
    void reviewEdit();

    std::function<bool(const QString&)> _allows;
    /// The text as it was before the edit under review.
    QString _accepted;
    bool _edited = false;
    /// During a tap at whose end a password is selected whole: one that has brought the focus, or a double tap.
    bool _selectsAtRelease = false;
    QPointer<QWidget> _rightView;
    Subject<QString> _edits;
    Subject<> _submitted;
};

} // namespace mirovo
