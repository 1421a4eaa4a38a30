#pragma once

#include "app/ui/overlays/Overlay.h"

#include <QFileDialog>

namespace mirovo {

/// Holds a file dialog in the app's own window, for a platform on which the app has no other. The dialog then opens
/// none either: no menus, hints or suggestions. Escape cancels it.
class FileDialogLayer : public Overlay {
public:
    /// Takes the dialog.
    explicit FileDialogLayer(QFileDialog& dialog);

    void cancel() override { _dialog.reject(); }

private:
    void arrange() override { _dialog.setGeometry(rect()); }

    QFileDialog& _dialog;
};

} // namespace mirovo
