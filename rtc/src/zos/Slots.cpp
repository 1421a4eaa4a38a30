#include "rtc/src/zos/Slots.h"

#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/zos/Log.h"

#include <map>
#include <mutex>
#include <typeindex>

namespace rtc::slot_table {
namespace {

struct Entry {
    std::type_index type;
    std::shared_ptr<void> record;
};

struct Table {
    std::mutex mutex;
    std::map<std::pair<Kind, uint32_t>, Entry> entries;
};

void detach(Kind kind, uint32_t slot) {
    auto& table = immortal<Table>();
    std::unique_lock lock(table.mutex);
    const auto removed = table.entries.extract({kind, slot});
    // The record's destructor may use slots too.
    lock.unlock();
}

} // namespace

bool attach(Kind kind, uint32_t slot, const std::type_info& type, std::shared_ptr<void> record) {
    auto& table = immortal<Table>();
    const std::lock_guard lock(table.mutex);
    return slot < ZOS_SYS_SLOT_COUNT && table.entries.try_emplace({kind, slot}, Entry{type, std::move(record)}).second;
}

std::shared_ptr<void> locate(Kind kind, uint32_t slot, const std::type_info& type) {
    auto& table = immortal<Table>();
    const std::lock_guard lock(table.mutex);
    const auto found = table.entries.find({kind, slot});
    return found != table.entries.end() && found->second.type == type ? found->second.record : nullptr;
}

void reportFailedInit() {
    Zos_LogError("SysCfgAttach init config.");
}

} // namespace rtc::slot_table

void Zos_SysEnvDetach(uint32_t slot) {
    rtc::slot_table::detach(rtc::slot_table::Kind::Environment, slot);
}

void Zos_SysCfgDetach(uint32_t slot) {
    rtc::slot_table::detach(rtc::slot_table::Kind::Configuration, slot);
}
