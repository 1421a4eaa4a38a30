#pragma once

#include "Common/Containers.h"
#include "rtc/src/util/Json.h"

// A conference is described by a map of properties, of which its URI carries those that a joiner needs:
//
//     vyxi://<roomid>?agent=..&number=..&title=..&video=..&viewmode=..&vidquality=..&vidsquare=..
//
// Nothing in it is percent-encoded, so it has a title only up to its first "&".

inline constexpr char kRseConfRoomIdKey[] = "roomid";
inline constexpr char kRseConfAgentKey[] = "agent";
inline constexpr char kRseConfNumberKey[] = "number";
inline constexpr char kRseConfTitleKey[] = "title";
inline constexpr char kRseConfVideoKey[] = "video";
inline constexpr char kRseConfViewModeKey[] = "viewmode";
inline constexpr char kRseConfQualityGradeKey[] = "vidquality";
inline constexpr char kRseConfSquareKey[] = "vidsquare";
/// Read from a URI, but never written into one.
inline constexpr char kRseConfPwdKey[] = "password";

/// None when a property is missing or, except for the title, empty.
std::optional<std::string> Rse_ConfUri(const Common::StrStrMap& props);
/// Needs nothing but the scheme and the room id. Parameters of other names are skipped.
std::optional<Common::StrStrMap> Rse_ConfParseUri(std::string_view uri);

namespace rtc::rse {

/// The setting "rtc.conference_password".
std::string defaultPassword();

/// Empty when the property is missing.
Common::String propertyOf(const Common::StrStrMap& props, const char* key);

// For the log, which must not show a room's password or its push address.

bool isSecret(std::string_view key);
Json withoutSecrets(const Json& json);
std::string uriWithoutSecrets(std::string_view uri);

} // namespace rtc::rse
