#pragma once

#include "app/base/Error.h"
#include "app/ui/views/View.h"

namespace mirovo {

struct EmptyTitle {
    QString text;
    QFont font = theme::font(16);
    QColor color = theme::HintText;
};

/// What stands in the middle of a list without rows. Touches pass through it, unless it has a button.
class EmptyView : public View {
public:
    EmptyView(const EmptyTitle& title, const QImage& image);

    /// Says that the list couldn't be loaded, or why the service refuses it, with a button that runs `retry` in the
    /// next turn.
    static std::unique_ptr<EmptyView> failure(std::function<void()> retry, const Error& error);
};

} // namespace mirovo
