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
inline constexpr Account kHost{"101", "13800000001", "host123", "林知远"};
/// A guest with a complete profile and orders in every state.
inline constexpr Account kGuest{"102", "13800000002", "guest123", "苏小满"};
/// Has registered and nothing more: no nickname, sex, city or avatar.
inline constexpr Account kNewcomer{"103", "13800000003", "new123", ""};

inline constexpr const char* kHostPayPassword = "246810";
inline constexpr const char* kGuestWeChatOpenId = "wechat-guest";
inline constexpr const char* kHostWeiboOpenId = "weibo-host";

inline constexpr const char* kTopicId = "201";         ///< The host's, with photos, slots and comments.
inline constexpr const char* kOpenSlotId = "301";      ///< Of that topic, in two days; the guest has not booked it.
inline constexpr const char* kMeetingSlotId = "302";   ///< Of that topic, in five minutes, with two guests.
inline constexpr const char* kMeetingOrderId = "1001"; ///< The guest's paid place in it.

inline constexpr const char* kRunningActivityId = "401";
inline constexpr const char* kComingActivityId = "402";
inline constexpr const char* kEndedActivityId = "403";

} // namespace peers::sample
