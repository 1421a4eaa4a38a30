#pragma once

#include "app/shell/camera/CropView.h"
#include "app/ui/screens/ViewController.h"

namespace mirovo {

/// A screen, to be presented, on which the user fits a picture into a frame. Whoever presents it dismisses it.
class ImageCropper : public ViewController {
public:
    /// An empty frame is the largest square.
    explicit ImageCropper(QImage image = {}, QRect cropFrame = {}, double scaleLimit = 20);

    void setImage(const QImage& image);
    Signal<QImage> finished() const { return _finished; }
    Signal<Unit> cancelled() const { return _cancelled; }

protected:
    QString loadNibName() const override { return "ImageCropper"; }
    void viewDidLoad() override;

    Subject<QImage> _finished;
    Subject<> _cancelled;

private:
    Outlet<CropView> _cropView{this, "cropView"};
    Outlet<View> _controls{this, "controls"};
    QImage _image;
    QRect _cropFrame;
    double _scaleLimit;
};

} // namespace mirovo
