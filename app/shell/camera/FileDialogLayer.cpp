#include "app/shell/camera/FileDialogLayer.h"

#include "app/ui/screens/Window.h"

#include <QComboBox>
#include <QLayout>
#include <QLineEdit>

namespace mirovo {

namespace {

constexpr int Margin = 10;

} // namespace

FileDialogLayer::FileDialogLayer(QFileDialog& dialog) : Overlay(0ms), _dialog(dialog) {
    // The form that desktops supply is a window of its own.
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    attach(keyWindow());
    dialog.setParent(this, Qt::Widget);
    dialog.setAutoFillBackground(true);
    dialog.setSizeGripEnabled(false);
    dialog.layout()->setContentsMargins(Margin, Margin, Margin, Margin);
    // Or message boxes would say that a typed file doesn't exist, and ask whether to delete one.
    dialog.setFileMode(QFileDialog::AnyFile);
    dialog.setOption(QFileDialog::ReadOnly);
    for (QWidget* widget : dialog.findChildren<QWidget*>()) {
        widget->setToolTip({});
        widget->setContextMenuPolicy(Qt::NoContextMenu);
        if (auto* field = qobject_cast<QLineEdit*>(widget))
            field->setCompleter(nullptr);
        else if (auto* choice = qobject_cast<QComboBox*>(widget))
            choice->setEnabled(false);
    }
    appear(false);
}

} // namespace mirovo
