#pragma once

#include "app/ui/overlays/Overlay.h"

namespace mirovo {

/// An example photo above a text, over the whole window until a tap anywhere.
class CaseDiagramView : public Overlay {
public:
    static void show(const QImage& image, const QString& text);

private:
    CaseDiagramView(const QImage& image, const QString& text);
    void arrange() override { setAlpha(presence()); }
    void tapped(QPoint) override { disappear(true); }
};

} // namespace mirovo
