#pragma once

#include "app/shell/camera/PhotoSource.h"

namespace mirovo {

/// A camera and a library that hand over the photo they are given. It is installed while it lives. Link `app_shell` for
/// it.
class FakePhotoSource : public PhotoSource {
public:
    /// With a null photo the user cancels.
    explicit FakePhotoSource(QImage given = {}) : photo(std::move(given)) { _bag.add(install(*this)); }

    bool isAvailable(Kind kind) const override { return kind == Kind::Library || hasCamera; }
    bool hasFrontCamera() const override { return hasCamera; }
    QStringList availableMediaTypes(Kind) const override { return mediaTypes; }
    Signal<QImage> choose(Kind) override {
        return photo.isNull() ? Signal<QImage>::empty() : Signal<QImage>::just(photo);
    }

    QImage photo;
    bool hasCamera = true;
    QStringList mediaTypes{imageType};

private:
    DisposeBag _bag;
};

} // namespace mirovo
