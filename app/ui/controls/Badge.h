#pragma once

#include "app/ui/controls/Label.h"

namespace mirovo {

/// A count, white on red, that sizes itself; without a text it is a dot of 10 points.
class Badge : public Label {
public:
    explicit Badge(QWidget* parent = nullptr);

    void setValue(const QString& value);
};

} // namespace mirovo
