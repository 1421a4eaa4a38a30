#pragma once

#include "app/ui/views/View.h"

namespace mirovo {

struct EmptyTitle {
    QString text;
    QFont font = theme::font(16);
    QColor color = theme::HintText;
};

/// What stands in the middle of a list without rows. Touches pass through it.
class EmptyView : public View {
public:
    EmptyView(const EmptyTitle& title, const QImage& image);
};

} // namespace mirovo
