#pragma once

#include "app/ui/views/View.h"

namespace mirovo {

/// A separator that takes one point of room and is one device pixel thick. Its colour is the background colour.
class Hairline : public View {
public:
    explicit Hairline(QWidget* parent = nullptr);

protected:
    void paintEvent(QPaintEvent* event) override;
};

} // namespace mirovo
