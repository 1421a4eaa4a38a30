#pragma once

#include "app/ui/overlays/Overlay.h"

namespace mirovo {

/// A dark panel in the middle of a view, with a spinner or a text. Hold it by a QPointer: hidden, it removes itself.
class ProgressHUD : public Overlay {
public:
    /// With a spinner, which keeps touches from the view; or with a text, which doesn't.
    explicit ProgressHUD(QWidget& view, const std::optional<QString>& text = {});

    void show(bool animated) { appear(animated); }
    void hide(bool animated) { disappear(animated); }
    bool isSpinner() const { return _isSpinner; }

    /// Hides the front-most spinner that lies directly in `view`, if there is one.
    static void hideHUDForView(QWidget& view, bool animated);

private:
    void arrange() override;

    View* _panel;
    bool _isSpinner;
};

/// The dark, round-cornered panel of overlays and toasts, which takes `content`.
View* makeDarkPanel(QWidget* content, int margin, QWidget* parent);
/// The size that such a panel needs, within four fifths of `room`.
QSize darkPanelSize(QWidget& panel, QSize room);

} // namespace mirovo
