#include "app/data/Affix.h"

#include "app/base/Jpeg.h"
#include "app/data/api/Endpoints.h"
#include "app/data/api/XKNetworkManager.h"

#include <QImage>
#include <QUuid>

namespace mirovo {

namespace {

Result<UploadFileInfo> fileOf(const QImage& image) {
    const QByteArray jpeg = jpegData(image, 0.7);
    if (jpeg.isEmpty())
        return XKNetworkManager::makeInvalidParameterError();
    return UploadFileInfo{jpeg, QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper() + ".jpg", "image/jpeg"};
}

} // namespace

Fields Affix::fields() const {
    static constexpr Field Table[] = {
        field<&Affix::affixId>("id"),
        field<&Affix::affixType>("type"),
        field<&Affix::url>("upfile"),
        field<&Affix::name>("name"),
    };
    return Table;
}

Signal<Ref<Affix>> Affix::uploadImage(const QImage& image, UploadType type) {
    const Result<UploadFileInfo> file = fileOf(image);
    if (!file)
        return Signal<Ref<Affix>>::fail(file.error());
    return api::XKApiAttachmentUpload(*file, type).toSaved<Affix>();
}

Signal<Affix::Uploads> Affix::uploadImages(const std::vector<QImage>& images) {
    if (images.empty())
        return Signal<Uploads>::empty();
    std::vector<UploadFileInfo> files;
    for (const QImage& image : images) {
        const Result<UploadFileInfo> file = fileOf(image);
        if (!file)
            return Signal<Uploads>::fail(file.error());
        files.push_back(*file);
    }
    return api::XKApiAttachmentUploads(files).tryMap([](const QJsonValue& payload) -> Result<Uploads> {
        const auto stored = mapModels<Affix>(payload["success"]);
        if (!stored)
            return stored.error();
        return Uploads(*stored, payload["error"]);
    });
}

Signal<Affix::Uploads> Affix::uploadTopicImage(const QImage& image) const {
    return uploadImages({image});
}

Signal<Refs<Affix>> Affix::getAffixs() {
    return api::XKApiAttachmentUser().toList<Affix>();
}

} // namespace mirovo
