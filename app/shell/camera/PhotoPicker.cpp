#include "app/shell/camera/PhotoPicker.h"

#include "app/base/Combine.h"
#include "app/shell/camera/CameraUtil.h"
#include "app/shell/camera/ImageCropper.h"
#include "app/ui/Screen.h"

namespace mirovo {

namespace {

class Receiver : public CameraUtilDelegate {
public:
    explicit Receiver(Sink<QImage> sink) : _sink(std::move(sink)) {}

    void dismissCameraViewControllerImage(const QImage& image) override { _sink.succeed(image); }
    void didCancelCameraViewController() override { _sink.complete(); }

private:
    Sink<QImage> _sink;
};

Signal<QImage> pick(ViewController& presenter, void (CameraUtil::*open)() const) {
    return Signal<QImage>([&presenter, open](const Sink<QImage>& sink) {
        const auto receiver = std::make_shared<Receiver>(sink);
        sink.onDispose([receiver] {});
        (CameraUtil(presenter, receiver).*open)();
    });
}

Signal<QImage> crop(ViewController& presenter, const QImage& photo) {
    return Signal<QImage>([&presenter, photo](const Sink<QImage>& sink) {
        const auto cropper =
            loadFromNibFile<ImageCropper>(photo, QRect(0, 100, screenSize().width(), screenSize().height() / 2));
        // The presenter may have gone from under the cropper, which must close all the same.
        const auto leave = [&cropper = *cropper, sink](const QImage& cropped) {
            cropper.dismissViewController(
                true, [sink, cropped] { cropped.isNull() ? sink.complete() : sink.succeed(cropped); });
        };
        merge(cropper->finished(), cropper->cancelled().map([] { return QImage(); }))
            .first()
            .subscribe(cropper->bag(), leave);
        presenter.presentViewController(cropper);
    });
}

} // namespace

Signal<QImage> PhotoPicker::ask(ViewController& presenter) {
    return ActionSheet::choose({"拍照", "从手机相册选择"}).flatMap([&presenter](int source) {
        // The library's picker crops by itself.
        if (source == 1)
            return pick(presenter, &CameraUtil::openLibrary);
        return pick(presenter, &CameraUtil::openCamera).flatMap([&presenter](const QImage& photo) {
            return crop(presenter, photo);
        });
    });
}

QImage PhotoPicker::shrunk(const QImage& photo) {
    constexpr int LargestSide = 210;
    const double side = LargestSide / photo.devicePixelRatio();
    return photo.height() > LargestSide ? resizeWithinWidth(photo, side, side) : photo;
}

} // namespace mirovo
