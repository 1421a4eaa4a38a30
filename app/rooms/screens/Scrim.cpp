#include "app/ui/Controls.h"

namespace mirovo {
namespace {

/// Holds a room's controls, and darkens the video behind the upper and the lower ones, so that white can be read over
/// any picture.
class Scrim : public View {
protected:
    void paintEvent(QPaintEvent*) override {
        constexpr int Reach = 150;
        QPainter painter(this);
        for (const auto& [edge, inner] : {std::pair(0, Reach), std::pair(height(), height() - Reach)}) {
            QLinearGradient shade(0, edge, 0, inner);
            shade.setStops({{0, QColor(0, 0, 0, 165)},
                            {0.4, QColor(0, 0, 0, 110)},
                            {0.75, QColor(0, 0, 0, 28)},
                            {1, Qt::transparent}});
            painter.fillRect(0, std::min(edge, inner), width(), Reach, shade);
        }
    }
};

MIROVO_REGISTER(Scrim);

} // namespace
} // namespace mirovo
