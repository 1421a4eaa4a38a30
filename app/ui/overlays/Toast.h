#pragma once

#include "app/ui/overlays/Overlay.h"

namespace mirovo {

/// A text at the bottom of a view for three seconds, or until it is tapped. Those of one view show one after another.
class Toast : public Overlay {
public:
    static void enqueue(QWidget& view, const QString& text);

private:
    Toast(QWidget& view, const QString& text);

    static void showNext(QWidget& view);
    void arrange() override;
    void tapped(QPoint) override { disappear(true); }
    void hideEvent(QHideEvent* event) override;

    View* _panel;
    bool _started = false;
};

} // namespace mirovo
