#include "app/shell/camera/ImageCropper.h"

namespace mirovo {

ImageCropper::ImageCropper(QImage image, QRect cropFrame, double scaleLimit)
    : _image(std::move(image)), _cropFrame(cropFrame), _scaleLimit(scaleLimit) {
    action("cancel", [this] { _cancelled.send(); });
    action("confirm", [this] { _finished.send(_cropView->croppedImage()); });
}

void ImageCropper::setImage(const QImage& image) {
    _image = image;
    _cropView->setImage(image);
    _controls->setVisible(!image.isNull());
}

void ImageCropper::viewDidLoad() {
    _cropView->setCropFrame(_cropFrame);
    _cropView->setScaleLimit(_scaleLimit);
    _cropView->setFrameColor(theme::Background);
    setImage(_image);
}

MIROVO_REGISTER(ImageCropper);

} // namespace mirovo
