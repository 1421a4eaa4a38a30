#pragma once

#include "Common/Containers.h"

#include <optional>
#include <string>

namespace rtc::rse {

struct ReleaseReason {
    /// A MTC_CALL_STATUS, or whatever the peer has sent.
    int status = 0;
    std::optional<std::string> description{};

    /// From the properties of the server's release: the peer's reason if they have one, else the server's own.
    static ReleaseReason of(const Common::StrStrMap& props);

    bool operator==(const ReleaseReason&) const = default;
};

/// None when the property is missing.
std::optional<std::string> findProperty(const Common::StrStrMap& props, const char* key);

} // namespace rtc::rse
