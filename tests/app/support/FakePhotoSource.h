#pragma once

#include "app/shell/camera/PhotoSource.h"

namespace mirovo {

/// A camera and a library that hand over the photo they are given. Link `app_shell` for it.
class FakePhotoSource : public PhotoSource {
public:
    /// With a null photo the user cancels.
    static std::shared_ptr<FakePhotoSource> install(const QImage& photo) {
        const auto source = std::make_shared<FakePhotoSource>();
        source->photo = photo;
        PhotoSource::install(source);
        return source;
    }

    bool isAvailable(Kind kind) const override { return kind == Kind::Library || hasCamera; }
    bool hasFrontCamera() const override { return hasCamera; }
    QStringList availableMediaTypes(Kind) const override { return mediaTypes; }
    Signal<QImage> choose(Kind) override {
        return photo.isNull() ? Signal<QImage>::empty() : Signal<QImage>::just(photo);
    }

    QImage photo;
    bool hasCamera = true;
    QStringList mediaTypes{imageType};
};

} // namespace mirovo
