#pragma once

#include "app/base/Error.h"

namespace mirovo {

/// What rooms fail with. The screens go by the code.
namespace roomError {

enum Code { Other = -1, Create = 10001, Query = 10002, Join = 10003, Leave = 10004, NoConference = 20001 };

inline const Error CreateFailed{"创建会议失败", Create};
inline const Error QueryFailed{"查询会议失败", Query};
inline const Error JoinFailed{"加入会议失败", Join};
inline const Error LeaveFailed{"离开会议失败", Leave};
inline const Error HostNotThere{"卖家未创建房间", NoConference};
inline const Error NoLoginEcho{"请求任务超时", Join};
inline const Error NoSayEcho{"请求任务超时", Other};
inline const Error AlreadyStarted{"服务不能重复开始", Other};
inline const Error NotStarted{"服务还没开始", Other};
inline const Error CannotResume{"服务不能恢复，可能未开始，或者已结束", Other};

/// What the screen tells a guest whose host isn't there, be it before the entry (`HostNotThere`) or in the room.
inline const QString HostOnTheWay = "稍等一下，Tavren正在路上～";

/// Whether the conference could not be reached.
inline bool isOfEntering(const Error& error) {
    return error.code >= Create && error.code <= Join;
}

} // namespace roomError

} // namespace mirovo
