#include "app/shell/camera/PhotoSource.h"

#include "app/shell/camera/FileDialogLayer.h"
#include "app/ui/overlays/HUDUtil.h"
#include "app/ui/pictures/Images.h"
#include "app/ui/screens/Window.h"

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QStandardPaths>

namespace mirovo {

namespace {

void deliver(const QString& path, const Sink<QImage>& sink) {
    QFile file(path);
    if (const QImage photo = file.open(QIODevice::ReadOnly) ? imageWithData(file.readAll()) : QImage(); !photo.isNull())
        return sink.succeed(photo);
    HUDUtil::showTextView(nullptr, "无法读取这张图片");
    sink.complete();
}

} // namespace

Signal<QImage> PhotoSource::choose(Kind) {
    return Signal<QImage>([](const Sink<QImage>& sink) {
        // A folder that isn't there would end up as the name of the file.
        const QString pictures = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
        const QString folder = QFile::exists(pictures) ? pictures : QDir::homePath();
        // Cameras write their endings in capitals, which the desktops' own dialogs tell apart.
        auto* dialog = new QFileDialog(&keyWindow(), "选择照片", folder,
                                       "图片 (*.[jJ][pP][gG] *.[jJ][pP][eE][gG] *.[pP][nN][gG] *.[gG][iI][fF])");
        dialog->setOption(QFileDialog::HideNameFilterDetails);
        dialog->setFileMode(QFileDialog::ExistingFile);
        // Qt's VNC server has crashed when a viewer came back while the app had a second window.
        const bool hasOneWindow = QGuiApplication::platformName() == "vnc";
        const QPointer<QWidget> shown = hasOneWindow ? new FileDialogLayer(*dialog) : static_cast<QWidget*>(dialog);
        QObject::connect(dialog, &QFileDialog::fileSelected, [sink](const QString& path) { deliver(path, sink); });
        QObject::connect(dialog, &QFileDialog::rejected, [sink] { sink.complete(); });
        // Qt doesn't notice that the window is in front again while a popup is open, as the dialog's list of
        // suggestions is when the return key confirms a typed path. From then on no field would ever have the focus.
        QObject::connect(dialog, &QFileDialog::finished, [] {
            if (QWidget* suggestions = QApplication::activePopupWidget())
                suggestions->close();
        });
        sink.onDispose([shown] {
            if (shown)
                shown->deleteLater();
        });
        dialog->open();
    });
}

} // namespace mirovo
