#pragma once

#include "app/base/Signal.h"
#include "app/shell/platform/Replaceable.h"

#include <QImage>
#include <QStringList>

namespace mirovo {

/// Where photos come from. A desktop has neither a photo library nor a still camera; a picture file stands in for both.
class PhotoSource : public Replaceable<PhotoSource> {
public:
    enum class Kind { Camera, Library };
    static inline const QString imageType = QStringLiteral("public.image");

    virtual bool isAvailable(Kind /*kind*/) const { return true; }
    virtual bool hasFrontCamera() const { return false; }
    virtual QStringList availableMediaTypes(Kind /*kind*/) const { return {imageType}; }
    /// Lets the user take or choose one photo. It completes without one when they cancel.
    virtual Signal<QImage> choose(Kind kind);
};

} // namespace mirovo
