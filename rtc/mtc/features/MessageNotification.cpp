#include "rtc/mtc/features/MessageNotification.h"

#include "rtc/mtc/MtcServices.h"
#include "rtc/sessions/msf/MsfLog.h"

namespace rtc::mtc {
namespace {

constexpr std::string_view InfoPrefix = "Info.";

std::optional<int> fileTypeOf(std::string_view type, bool isOnline) {
    if (type == "File.Image")
        return MTC_IM_FILE_IMAGE;
    if (type == "File.Voice")
        return MTC_IM_FILE_VOICE;
    if (type == "File.Video")
        return MTC_IM_FILE_VIDEO;
    return type == "File" || (isOnline && type.starts_with("File")) ? std::optional<int>(MTC_IM_FILE_OTHER)
                                                                    : std::nullopt;
}

} // namespace

std::optional<Notification> notificationOf(const InstantMessage& message, bool isOnline) {
    const Json body = Json::parse(message.body).value_or(Json());
    Json info = Json::object({{MtcImUserUriKey, message.account}, {MtcImMsgIdKey, message.id}});
    const auto copyIfPresent = [&](const char* key, const char* member) {
        if (const std::string text = body[member].asString(); !text.empty())
            info.set(key, text);
    };
    // Older senders send the bare text.
    const auto textOf = [&](const char* member, const char* caller) {
        if (!body.isObject())
            mtcLog.info("%s old format.", caller);
        return body.isObject() ? std::string(body[member].asString()) : message.body;
    };

    const char* name = nullptr;
    if (message.type == "Text") {
        name = MtcImTextDidReceiveNotification;
        info.set(MtcImTextKey, textOf("text", "OnText"));
    } else if (message.type.starts_with(InfoPrefix)) {
        name = MtcImInfoDidReceiveNotification;
        info.set(MtcImInfoTypeKey, message.type.substr(InfoPrefix.size()));
        info.set(MtcImInfoContentKey, textOf("content", "OnInfo"));
    } else if (const auto fileType = fileTypeOf(message.type, isOnline)) {
        name = MtcImFileDidReceiveNotification;
        info.set(MtcImFileTypeKey, *fileType);
        info.set(MtcImFileNameKey, body["fileName"].asString()).set(MtcImFileUriKey, body["fileLink"].asString());
        copyIfPresent(MtcImThumbFileUriKey, "thumbFileLink");
        copyIfPresent(MtcImTitleKey, "title");
    } else {
        return std::nullopt;
    }
    copyIfPresent(MtcImDisplayNameKey, "displayName");
    copyIfPresent(MtcImUserDataKey, "userData");
    return Notification{name, 0, std::move(info)};
}

} // namespace rtc::mtc
