#pragma once

#include "Common/Handle.h"
#include "Common/ObjectId.h"
#include "rtc/src/Common/transport/Configuration.h"
#include "rtc/src/Common/transport/Statistics.h"

#include <atomic>

namespace Common {

/// What all managers know of their application. They hold this instead of the application itself, so that agents and
/// connections may outlive it and nothing holds its owner in a circle.
struct AppContext : virtual Shared {
    /// Throws for an invalid name or place in the group.
    AppContext(const String& name, const StrStrMap& initialConfig, int groupCount = 0, int groupIndex = 0);

    /// Whether the id names a cloud, and another one than this application's.
    bool isOtherCloud(const ObjectId& id) const { return !id.suffix.empty() && id.suffix != cloudId; }

    const String name;
    const String fullName;
    const int groupCount;
    const int groupIndex;
    String cloudId; ///< set once, while the application is made
    std::atomic<bool> outOfService = false;

    Configuration config;
    Statistics statistics;
};

} // namespace Common
