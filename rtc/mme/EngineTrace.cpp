#include "rtc/mme/EngineTrace.h"

#include "rtc/mme/MmeConfig.h"
#include "rtc/src/util/Files.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace rtc {

uint32_t traceFilterFor(uint32_t level) {
    // Each level, counted from 1, adds one kind of line to those of the levels below it.
    constexpr std::array<uint32_t, 11> KindOfLevel{0x4, 0x2, 0x8, 0x1, 0x10, 0x20, 0x100, 0x1000, 0x800, 0x200, 0x400};
    constexpr uint32_t AboveAllLevels = 0x2000;
    if (level > KindOfLevel.size())
        return AboveAllLevels;
    return std::accumulate(KindOfLevel.begin(), KindOfLevel.begin() + std::max(level, 1u), 0u);
}

std::string nextTraceFile(std::string_view name) {
    const std::string folder = Mme_CfgGetLogDir();
    Zos_DirMake(folder);
    const std::string stem = folder + "/" + std::string(name);
    const auto first = Zos_FileStat(stem + "0.log");
    const auto second = Zos_FileStat(stem + "1.log");
    const bool secondIsDue = first && (!second || first->modified > second->modified);
    return stem + (secondIsDue ? "1.log" : "0.log");
}

} // namespace rtc
