#include "peers/api/areas/Areas.h"

namespace peers {
namespace {

constexpr const char* NoPicture = "只能上传图片";

/// Judged by the bytes, not by what the client says of them; empty for anything else.
QByteArray pictureFormat(const UploadedFile& file) {
    if (file.data.startsWith("\xFF\xD8\xFF"))
        return "jpeg";
    return file.data.startsWith("\x89PNG") ? "png" : "";
}

const Attachment& keep(Call& call, const UploadedFile& file, UploadType type) {
    const QByteArray format = pictureFormat(file);
    const QString path = "uploads/" + randomHex(16) + '.' + format;
    call.store.files.insert(path, {"image/" + format, file.data});
    return call.store.attachments.add({0, call.myId(), type, path, file.fileName});
}

/// A user has one picture of each type: a new one takes the place of the old.
QJsonObject uploadOne(Call& call) {
    const auto type = UploadType(call.integer("type", int(UploadType::Avatar), int(UploadType::Portrait)));
    const auto file = std::ranges::find(call.request.files, "upfile", &UploadedFile::field);
    require(file != call.request.files.end() && !pictureFormat(*file).isEmpty(), NoPicture);
    for (const Attachment* old : call.store.attachments.where(is(&Attachment::userId, call.myId())))
        if (old->type == type)
            call.store.attachments.remove(old->id);
    const Attachment& attachment = keep(call, *file, type);
    if (type == UploadType::Avatar)
        call.me().avatar = attachment.path;
    return call.view.attachment(attachment);
}

QJsonObject uploadMany(Call& call) {
    QJsonArray kept;
    QJsonArray failed;
    for (const UploadedFile& file : call.request.files) {
        if (file.field != "upfiles[]")
            continue;
        if (pictureFormat(file).isEmpty())
            failed.append(QJsonObject{{"name", file.fileName}, {"error", NoPicture}});
        else
            kept.append(call.view.attachment(keep(call, file, UploadType::TopicPhoto)));
    }
    require(!kept.isEmpty() || !failed.isEmpty(), "请选择要上传的图片");
    return {{"success", kept}, {"error", failed}};
}

QJsonObject mine(Call& call) {
    const auto isMine = [&](const Attachment& one) {
        return one.userId == call.myId() && one.type != UploadType::TopicPhoto;
    };
    return call.list(call.store.attachments.where(isMine), &View::attachment);
}

} // namespace

Endpoints attachmentEndpoints() {
    return {
        {Method::Post, "api/attachment/upload", Access::Member, uploadOne},
        {Method::Post, "api/attachment/uploads", Access::Member, uploadMany},
        {Method::Get, "api/attachment/user", Access::Member, mine},
    };
}

} // namespace peers
