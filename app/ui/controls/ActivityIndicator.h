#pragma once

#include "app/base/Disposable.h"
#include "app/ui/views/View.h"

namespace mirovo {

/// A spinner as large as the view. It turns while it shows. In a form: color.
class ActivityIndicator : public View {
public:
    explicit ActivityIndicator(QWidget* parent = nullptr);

    void setColor(const QColor& color) { change(_color, color); }
    bool setFormProperty(const FormProperty& property) override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    QColor _color = theme::SecondaryText;
    int _phase = 0;
    Disposable _turning;
};

} // namespace mirovo
