#pragma once

#include "app/ui/theme/Theme.h"
#include "app/ui/views/Geometry.h"
#include "app/ui/views/Styled.h"

namespace mirovo {

/// A plain, clear rectangle that holds other views; what a form's QWidget becomes.
class View : public QWidget, public Styled {
public:
    explicit View(QWidget* parent = nullptr) : QWidget(parent), Styled(*static_cast<QWidget*>(this)) {}

    /// Also clips the subviews to the round corners.
    void setBorderRadius(double radius) override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void clipToCorners();
};

} // namespace mirovo
