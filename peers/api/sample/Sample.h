#pragma once

/// What every fresh service holds, by name. Ids are texts, as they are on the wire.
namespace peers::sample {

struct Account {
    const char* id;
    const char* telephone;
    const char* password;
    const char* nickName;
};

/// An approved host with topics, a draft, orders, income and booking requests.
inline constexpr Account Host{"101", "13800000001", "host123", "林知远"};
/// A guest with a complete profile and orders in every state.
inline constexpr Account Guest{"102", "13800000002", "guest123", "苏小满"};
/// Has registered and nothing more: no nickname, sex, city or avatar.
inline constexpr Account Newcomer{"103", "13800000003", "new123", ""};

inline constexpr const char* HostPayPassword = "246810";
inline constexpr const char* GuestWeChatOpenId = "wechat-guest";
inline constexpr const char* HostWeiboOpenId = "weibo-host";

inline constexpr const char* TopicId = "201";         ///< The host's, with photos, slots and comments.
inline constexpr const char* OpenSlotId = "301";      ///< Of that topic, in two days; the guest has not booked it.
inline constexpr const char* MeetingSlotId = "302";   ///< Of that topic, in five minutes, with two guests.
inline constexpr const char* MeetingOrderId = "1001"; ///< The guest's paid place in it.

inline constexpr const char* RunningActivityId = "401";
inline constexpr const char* ComingActivityId = "402";
inline constexpr const char* EndedActivityId = "403";

} // namespace peers::sample
