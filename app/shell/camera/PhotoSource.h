#pragma once

#include "app/base/Signal.h"

#include <QImage>
#include <QStringList>

namespace mirovo {

/// Where photos come from on this platform.
class PhotoSource {
public:
    enum class Kind { Camera, Library };
    static inline const QString imageType = QStringLiteral("public.image");

    virtual ~PhotoSource() = default;

    /// The one installed last; until then a file dialog.
    static PhotoSource& shared();
    static void install(std::shared_ptr<PhotoSource> source);

    virtual bool isAvailable(Kind kind) const = 0;
    virtual bool hasFrontCamera() const = 0;
    virtual QStringList availableMediaTypes(Kind kind) const = 0;
    /// Lets the user take or choose one photo. It completes without one when they cancel.
    virtual Signal<QImage> choose(Kind kind) = 0;
};

} // namespace mirovo
