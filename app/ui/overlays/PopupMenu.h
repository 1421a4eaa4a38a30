#pragma once

#include "app/ui/overlays/Overlay.h"

namespace mirovo {

/// A few choices on a dark panel that pops up at a place in a view.
class PopupMenu : public Overlay {
public:
    struct Item {
        QString title;
        /// A named picture before the title.
        QString imageName = {};
    };

    /// Shows the menu when subscribed to: below `rect`, which is in `view`, or above it where there is no room. Sends
    /// the index of the tapped item, from 0; a tap beside the menu ends it without one. It goes with its subscriber.
    static Signal<int> ask(QWidget& view, const QRect& rect, const QList<Item>& items);

private:
    PopupMenu(QWidget& view, const QRect& rect, const QList<Item>& items, const Sink<int>& sink);

    QWidget* makeRows(const QList<Item>& items);
    void arrange() override;
    void tapped(QPoint position) override;

    QRect _rect;
    Sink<int> _sink;
    View* _panel;
};

} // namespace mirovo
