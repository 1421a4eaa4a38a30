#pragma once

// What the settings of ArcConfig.h are until they are set: the environment variable's value, else the one beside it.
namespace rtc::arc {

struct Default {
    const char* variable;
    const char* value;
};

inline constexpr Default DefaultAccessEntry{"MIROVO_ARC_ACCESS_ENTRY", "AccessEntry:sudp -h 127.0.0.1 -p 9851;"};
inline constexpr Default DefaultAppKey{"MIROVO_ARC_APP_KEY", ""};
inline constexpr Default DefaultUserUri{"MIROVO_ARC_USER_URI", "[username:sample@mirovo.example]"};
inline constexpr Default DefaultPassword{"MIROVO_ARC_PASSWORD", "907381"};
inline constexpr Default DefaultDomain{"MIROVO_ARC_DOMAIN", "mirovo.example"};

} // namespace rtc::arc
