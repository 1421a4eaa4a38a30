#pragma once

namespace mirovo {

// What the user is told when a meeting is over, on its screen or after that was minimised.
inline constexpr auto EndedText = "交流已结束，感谢您的参与";
inline constexpr auto TimeoutText = "交流暂停超过15分钟，交流结束";

} // namespace mirovo
