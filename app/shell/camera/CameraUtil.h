#pragma once

#include "app/shell/camera/PhotoSource.h"
#include "app/ui/screens/ViewController.h"

namespace mirovo {

class CameraUtilDelegate {
public:
    virtual ~CameraUtilDelegate() = default;

    /// A photo was chosen, and the picker is about to go.
    virtual void willdismissCameraViewController() {}
    /// The picker has gone, after a choice or without one.
    virtual void dismissCameraViewControllerImage(const QImage&) {}
    virtual void didCancelCameraViewController() {}
};

/// Takes one photo for a screen: `CameraUtil(*this).openLibrary()`. The picker doesn't need the utility to live on, and
/// holds neither the screen nor the delegate. Where the source is missing, nothing at all happens.
class CameraUtil {
public:
    CameraUtil(ViewController& presenter, std::weak_ptr<CameraUtilDelegate> delegate)
        : _presenter(presenter), _delegate(std::move(delegate)) {}
    /// For a screen that is its own delegate.
    template <class Screen>
    explicit CameraUtil(Screen& screen)
        : CameraUtil(screen, std::shared_ptr<CameraUtilDelegate>(screen.shared_from_this(), &screen)) {}

    /// Delivers the photo as it was taken.
    void openCamera() const;
    /// Delivers the square that the user cuts from the photo.
    void openLibrary() const;

    static bool isCameraAvailable();
    static bool isFrontCameraAvailable();
    static bool doesCameraSupportTakingPhotos();
    static bool cameraSupportsMedia(const QString& mediaType, PhotoSource::Kind source);

private:
    void open(PhotoSource::Kind source) const;

    ViewController& _presenter;
    std::weak_ptr<CameraUtilDelegate> _delegate;
};

} // namespace mirovo
