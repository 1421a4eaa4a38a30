#pragma once

#include "rtc/arc/ArcLog.h"
#include "rtc/arc/ArcTask.h"
#include "rtc/arc/Module.h"
#include "rtc/src/zos/Slots.h"

// How the flat functions find the module. Nothing behind them does.
namespace rtc::arc {

/// Null unless the access API runs.
inline std::shared_ptr<Module> findModule() {
    return Zos_SysEnvLocate<Module>(ARC_SLOT);
}

/// The running module's session, or null.
inline std::shared_ptr<AccessSession> findSession() {
    const auto module = findModule();
    if (!module)
        arcLog.error("EnvRetainEx invalid env.");
    return module ? module->session() : nullptr;
}

} // namespace rtc::arc
