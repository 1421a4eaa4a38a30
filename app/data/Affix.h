#pragma once

#include "app/base/Model.h"

class QImage;

namespace mirovo {

enum class UploadType { Avatar = 1, IdCardFront = 2, IdCardBack = 3, Portrait = 4 };

/// An uploaded photo. Other requests refer to it by its id.
class Affix : public Model {
public:
    Property<QString> affixId;
    Property<Number> affixType; ///< An `UploadType`.
    Property<QString> url;
    Property<QString> name;
    Property<Number> index;  ///< Its place in the topic photo editor, which sets it.
    Property<QString> state; ///< What that editor says about the upload.

    /// The stored files, and the service's report on those that failed.
    using Uploads = std::pair<Refs<Affix>, QJsonValue>;

    static Signal<Ref<Affix>> uploadImage(const QImage& image, UploadType type);
    /// Without images it completes at once, without a value.
    static Signal<Uploads> uploadImages(const std::vector<QImage>& images);
    /// For the editor's placeholder of the photo, which stays as it is.
    Signal<Uploads> uploadTopicImage(const QImage& image) const;
    static Signal<Refs<Affix>> getAffixs();

    Fields fields() const override;
};

} // namespace mirovo
