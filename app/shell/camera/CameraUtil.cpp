#include "app/shell/camera/CameraUtil.h"

#include "app/shell/camera/ImageCropper.h"

namespace mirovo {

namespace {

/// Asks the platform for a photo once it is up, and lets the user crop one from the library.
class ImagePicker : public ImageCropper {
public:
    ImagePicker(PhotoSource::Kind source, std::weak_ptr<CameraUtilDelegate> delegate) : _source(source) {
        const auto tell = [delegate](auto method, auto... arguments) {
            if (const auto listener = delegate.lock())
                std::invoke(method, *listener, arguments...);
        };
        finished().subscribe(bag(), [this, tell](const QImage& photo) {
            tell(&CameraUtilDelegate::willdismissCameraViewController);
            dismissViewController(true, [=] { tell(&CameraUtilDelegate::dismissCameraViewControllerImage, photo); });
        });
        cancelled().subscribe(bag(), [this, tell] {
            dismissViewController(true, [=] { tell(&CameraUtilDelegate::didCancelCameraViewController); });
        });
    }

    void choose() {
        PhotoSource::shared()
            .choose(_source)
            .onEmpty([this] { _cancelled.send(); })
            .subscribe(
                bag(),
                [this](const QImage& photo) {
                    _source == PhotoSource::Kind::Library ? setImage(photo) : _finished.send(photo);
                },
                [this] { _cancelled.send(); });
    }

private:
    PhotoSource::Kind _source;
};

} // namespace

void CameraUtil::openCamera() const {
    if (isCameraAvailable() && doesCameraSupportTakingPhotos())
        open(PhotoSource::Kind::Camera);
}

void CameraUtil::openLibrary() const {
    if (PhotoSource::shared().isAvailable(PhotoSource::Kind::Library))
        open(PhotoSource::Kind::Library);
}

bool CameraUtil::isCameraAvailable() {
    return PhotoSource::shared().isAvailable(PhotoSource::Kind::Camera);
}

bool CameraUtil::isFrontCameraAvailable() {
    return PhotoSource::shared().hasFrontCamera();
}

bool CameraUtil::doesCameraSupportTakingPhotos() {
    return cameraSupportsMedia(PhotoSource::imageType, PhotoSource::Kind::Camera);
}

bool CameraUtil::cameraSupportsMedia(const QString& mediaType, PhotoSource::Kind source) {
    return !mediaType.isEmpty() && PhotoSource::shared().availableMediaTypes(source).contains(mediaType);
}

void CameraUtil::open(PhotoSource::Kind source) const {
    const auto picker = loadFromNibFile<ImagePicker>(source, _delegate);
    _presenter.presentViewController(picker, true, [picker] { picker->choose(); });
}

} // namespace mirovo
