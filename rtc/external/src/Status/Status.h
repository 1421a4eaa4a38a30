#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// The status service, "#Status". The values are the service's own; we only carry them.
namespace Status {

using Common::String, Common::StrSet, Common::StrStrMap;

using StatusMap = std::map<String, StrStrMap>;

#define STATUS_ENTRY_OPERATIONS(OP)                                                                                    \
    OP(refreshStatuses, (StrSet ids, StrSet names, long long since, int limit), (StatusMap statuses, long long version))
COMMON_INTERFACE(StatusEntry, Status, STATUS_ENTRY_OPERATIONS);

} // namespace Status
