#pragma once

#include "Common/Containers.h"
#include "Common/Endpoint.h"
#include "Common/Interface.h"
#include "Common/Log.h"

#include <vector>

// The services that the framework itself calls, when the configuration names their servers.
namespace Common {

/// A locate that failed and one that found nothing are handled differently, so their `_end` throws.
struct LocateWire : PlainWire {
    static constexpr bool Rethrows = true;
};

#define CONFIG_SERVER_OPERATIONS(OP)                                                                                   \
    OP(getConfigs, (String application), (StrStrMap config))                                                           \
    OP(updateChanges, (String application, long long version), (StrSet changedKeys, long long version))
COMMON_INTERFACE(ConfigServer, Common, CONFIG_SERVER_OPERATIONS);

// `span` is the number of leading endpoints among which the caller chooses at random.
#define LOCATOR_OPERATIONS(OP)                                                                                         \
    OP(updateAdapter, (String adapter, std::vector<Endpoint> endpoints, StrSet categories, StrSet identities), ())     \
    OP(locateAdapter, (String adapter), (StrVec endpoints, int span), LocateWire)                                      \
    OP(locateCategory, (String category), (StrVec endpoints, StrVec adapters, int span), LocateWire)                   \
    OP(locateObject, (String identity), (StrVec endpoints, StrVec adapters, int span), LocateWire)
COMMON_INTERFACE(Locator, Common, LOCATOR_OPERATIONS);

#define OBJECT_LOCATOR_OPERATIONS(OP) OP(locateObject, (String path, bool force), (String adapter), LocateWire)
COMMON_INTERFACE(ObjectLocator, Common, OBJECT_LOCATOR_OPERATIONS);

#define LOG_SERVER_OPERATIONS(OP) OP(logs, (String source, LogMessageMap records), ())
COMMON_INTERFACE(LogServer, Common, LOG_SERVER_OPERATIONS);

} // namespace Common
