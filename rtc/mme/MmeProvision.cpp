#include "rtc/mme/MmeProvision.h"

#include "rtc/mme/MmeDevice.h"
#include "rtc/mme/MmeLog.h"
#include "rtc/mme/Provision.h"
#include "rtc/mme/ProvisionKeys.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/toolbox/Text.h"
#include "rtc/src/util/SafeFile.h"

#include <algorithm>
#include <mutex>

using rtc::mmeLog;
using rtc::mme::Provision;

namespace {

/// The process's values. No file is touched and nothing is logged under the lock.
struct SharedProvision {
    std::mutex mutex;
    Provision provision;
    bool loaded = false;
};

template <class Use>
auto withProvision(Use use) {
    auto& shared = rtc::immortal<SharedProvision>();
    const std::lock_guard lock(shared.mutex);
    return use(shared);
}

void logInvalidKey(std::string_view key) {
    mmeLog.error("%s is invalid key", std::string(key).c_str());
}

std::optional<std::string> valueOf(std::string_view key) {
    const auto value = withProvision([&](SharedProvision& shared) {
        const std::string* found = shared.provision.find(key);
        return found ? std::optional(*found) : std::nullopt;
    });
    if (!value)
        logInvalidKey(key);
    return value;
}

std::optional<ZOS_INI> readIfCurrent(const std::string& path) {
    ZOS_INI ini = ZOS_INI::load(path);
    mmeLog.info("load section: %s", "Varnok");
    if (Provision::hasRightVersion(ini))
        return ini;
    mmeLog.warn("version of %s' is mismatch!", path.c_str());
    return std::nullopt;
}

std::optional<ZOS_INI> readOrReplace(const std::string& path) {
    if (auto ini = readIfCurrent(path))
        return ini;
    if (Mme_ProvisionSave(path) == ZOS_OK)
        return readIfCurrent(path);
    mmeLog.error("Save file %s failed.", path.c_str());
    return std::nullopt;
}

} // namespace

int Mme_ProvisionLoad(const std::string& path) {
    const std::string model = Mme_OsGetHwMachine();
    const uint32_t osVersion = Mme_OsGetVersion();
    mmeLog.info("Device name %s %d.", model.c_str(), osVersion);

    const auto ini = readOrReplace(path);
    if (ini)
        mmeLog.info("load section: %s", "General");
    return withProvision([&](SharedProvision& shared) {
        if (ini)
            shared.provision.load(*ini, model, osVersion);
        shared.provision.sortByKey();
        shared.loaded = ini.has_value();
        return Zos_Result(shared.loaded);
    });
}

int Mme_ProvisionSave(const std::string& path) {
    const std::string model = Mme_OsGetHwMachine();
    const std::string text = withProvision([&](SharedProvision& shared) { return shared.provision.print(model); });
    if (Zos_SafeFileSave(path, text) != ZOS_OK)
        return mmeLog.failure("Zfile_Open file '%s' failed", path.c_str());
    return ZOS_OK;
}

void Mme_ProvisionFree() {
    withProvision([](SharedProvision& shared) { shared.loaded = false; });
}

bool Mme_CfgGetBool(std::string_view key) {
    const auto value = valueOf(key);
    return value == "1" || value == "On";
}

int Mme_CfgGetUint(std::string_view key) {
    const auto value = valueOf(key);
    if (!value)
        return -1;
    const auto number = rtc::parseIniNumber(*value);
    if (!number)
        mmeLog.error("%s has invalid value", std::string(key).c_str());
    return number.value_or(-1);
}

int Mme_CfgSetUint(std::string_view key, int value) {
    if (!valueOf(key))
        return -1;
    return withProvision([&](SharedProvision& shared) {
        if (!shared.loaded)
            return -1;
        *shared.provision.find(key) = std::to_string(value);
        return 0;
    });
}

int Mme_CfgValueId(std::string_view key) {
    const auto tables = rtc::mme::valueNames();
    const auto table = std::ranges::find(tables, key, &rtc::mme::ValueNames::key);
    if (table == tables.end()) {
        logInvalidKey(key);
        return -1;
    }
    const std::string value = valueOf(key).value_or("");
    for (const auto& [id, name] : table->values) {
        if (rtc::equalsIgnoringCase(name, value))
            return id;
    }
    mmeLog.warn("%s has invalid value", std::string(key).c_str());
    return table->values.front().id;
}

const char* Mme_CfgValueName(uint32_t table, int id) {
    const auto tables = rtc::mme::valueNames();
    if (table >= tables.size())
        return nullptr;
    const auto& values = tables[table].values;
    const auto found = std::ranges::find(values, id, &rtc::mme::ValueNames::Value::id);
    return found == values.end() ? nullptr : found->name;
}
