#pragma once

#include "rtc/src/util/Result.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <typeinfo>

// Each module of the stack keeps its state (environment) and its settings (configuration) in a numbered slot. Slots
// work on any thread, whether the runtime runs or not. A record lives until it is detached and its last user has let
// go; what is inside it is the module's to guard. Asking for a record by another type than its own finds none.

inline constexpr uint32_t ZOS_SYS_SLOT_COUNT = 252;

namespace rtc::slot_table {

enum class Kind { Environment, Configuration };

bool attach(Kind kind, uint32_t slot, const std::type_info& type, std::shared_ptr<void> record);
std::shared_ptr<void> locate(Kind kind, uint32_t slot, const std::type_info& type);
void reportFailedInit();

template <class Record>
std::shared_ptr<Record> locate(Kind kind, uint32_t slot) {
    return std::static_pointer_cast<Record>(locate(kind, slot, typeid(Record)));
}

template <class Record>
std::shared_ptr<Record> attach(Kind kind, uint32_t slot, const std::function<int(Record&)>& init = {}) {
    if (locate<Record>(kind, slot))
        return nullptr;
    auto record = std::make_shared<Record>();
    if (init && init(*record) != ZOS_OK) {
        reportFailedInit();
        return nullptr;
    }
    return attach(kind, slot, typeid(Record), record) ? record : nullptr;
}

template <class Record>
std::shared_ptr<Record> obtain(Kind kind, uint32_t slot) {
    auto record = attach<Record>(kind, slot);
    return record ? record : locate<Record>(kind, slot);
}

} // namespace rtc::slot_table

/// Makes the slot's environment record; null when it has one or there is no such slot.
template <class Record>
std::shared_ptr<Record> Zos_SysEnvAttach(uint32_t slot) {
    return rtc::slot_table::attach<Record>(rtc::slot_table::Kind::Environment, slot);
}

/// The same for a record that its module has made.
template <class Record>
std::shared_ptr<Record> Zos_SysEnvAttach(uint32_t slot, std::shared_ptr<Record> record) {
    return rtc::slot_table::attach(rtc::slot_table::Kind::Environment, slot, typeid(Record), record) ? record : nullptr;
}

/// The slot's environment record, or null.
template <class Record>
std::shared_ptr<Record> Zos_SysEnvLocate(uint32_t slot) {
    return rtc::slot_table::locate<Record>(rtc::slot_table::Kind::Environment, slot);
}

/// The slot's environment record, made on first use.
template <class Record>
std::shared_ptr<Record> Zos_SysEnvObtain(uint32_t slot) {
    return rtc::slot_table::obtain<Record>(rtc::slot_table::Kind::Environment, slot);
}

void Zos_SysEnvDetach(uint32_t slot);

/// Makes the slot's configuration record and has `init` fill it before anyone else can see it; null, with nothing left
/// behind, when the slot has one, there is no such slot or `init` fails.
template <class Record>
std::shared_ptr<Record> Zos_SysCfgAttach(uint32_t slot, const std::function<int(Record&)>& init = {}) {
    return rtc::slot_table::attach<Record>(rtc::slot_table::Kind::Configuration, slot, init);
}

/// The slot's configuration record, or null.
template <class Record>
std::shared_ptr<Record> Zos_SysCfgLocate(uint32_t slot) {
    return rtc::slot_table::locate<Record>(rtc::slot_table::Kind::Configuration, slot);
}

/// The slot's configuration record, made with its defaults on first use.
template <class Record>
std::shared_ptr<Record> Zos_SysCfgObtain(uint32_t slot) {
    return rtc::slot_table::obtain<Record>(rtc::slot_table::Kind::Configuration, slot);
}

void Zos_SysCfgDetach(uint32_t slot);
