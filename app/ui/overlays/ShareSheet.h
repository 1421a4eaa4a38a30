#pragma once

#include "app/base/Signal.h"
#include "app/ui/overlays/Overlay.h"

namespace mirovo {

/// A titled panel of picture buttons, five to a line, that slides up from the bottom of the window.
class ShareSheet : public Overlay {
public:
    struct Item {
        QString title;
        QString imageName;
        std::function<void()> action;
    };

    /// The sheet goes at a tap on an item, whose action then runs, and at a tap on "取消" or beside it.
    static void show(const QString& title, const QList<Item>& items);

private:
    ShareSheet(const QString& title, const QList<Item>& items);
    QLayout* makeGrid(const QList<Item>& items);
    void arrange() override;
    void tapped(QPoint position) override;

    View* _panel;
};

} // namespace mirovo
