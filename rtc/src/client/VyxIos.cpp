#include "rtc/src/client/VyxIos.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/notify/NotificationCenter.h"
#include "rtc/src/zos/Task.h"

void VyxIosEventCallback(bool isReply, VyxEvent, std::string_view json) {
    Zos_ModPerform(ZOS_TASK_MAIN, [isReply, text = std::string(json)] {
        std::optional<rtc::Json> userInfo = rtc::Json::parse(text);
        if (!userInfo || !userInfo->isObject()) {
            vyx::log(vyx::LogFatal, "%s:%d dictionary != nil", __FILE__, __LINE__);
            return;
        }
        rtc::NotificationCenter::shared().post(
            {.name = std::string(isReply ? VyxReplyNotification : VyxNewsNotification),
             .userInfo = std::move(*userInfo)});
    });
}
