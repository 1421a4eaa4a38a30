#include "rtc/arc/ArcConfig.h"

#include "rtc/arc/ArcLog.h"
#include "rtc/arc/ArcTask.h"
#include "rtc/src/toolbox/Setting.h"
#include "rtc/src/util/Identity.h"
#include "rtc/src/zos/Slots.h"

#include <atomic>
#include <mutex>

using namespace rtc::arc;

namespace {

constexpr size_t AccessEntryLimit = 512;
constexpr size_t TextLimit = 128;

/// A text that stays below a length.
class Setting {
public:
    Setting(std::string_view key, std::string_view fallback, size_t limit) : _limit(limit), _text(fallback) {
        set(rtc::setting(key, fallback));
    }

    std::string get() const {
        const std::lock_guard lock(_mutex);
        return _text;
    }

    int set(std::string_view text) {
        if (text.size() >= _limit)
            return ZOS_FAILED;
        const std::lock_guard lock(_mutex);
        _text = text;
        return ZOS_OK;
    }

private:
    const size_t _limit;
    mutable std::mutex _mutex;
    std::string _text;
};

struct ARC_CFG {
    std::atomic<uint32_t> sessIdMode = ARC_SESS_ID_UNIFIED;
    Setting accessEntry{"arc.access_entry", "AccessEntry:sudp -h 127.0.0.1 -p 9851;", AccessEntryLimit};
    Setting appKey{"arc.app_key", "", TextLimit};
    Setting userUri{"arc.user_uri", "[username:sample@mirovo.example]", TextLimit};
    Setting password{"arc.password", "907381", TextLimit};
    Setting domain{"arc.domain", "mirovo.example", TextLimit};
    const std::string appId = Zos_GetAppId().substr(0, TextLimit - 1);
    const std::string deviceId = Zos_GetDeviceId();
};

std::shared_ptr<ARC_CFG> config() {
    return Zos_SysCfgObtain<ARC_CFG>(ARC_SLOT);
}

} // namespace

uint32_t Arc_CfgGetLogLevel() {
    return arcLog.mask();
}

void Arc_CfgSetLogLevel(uint32_t mask) {
    arcLog.setMask(mask);
    clientLog.setMask(mask);
}

uint32_t Arc_CfgGetSessIdMode() {
    return config()->sessIdMode;
}

void Arc_CfgSetSessIdMode(uint32_t mode) {
    config()->sessIdMode = mode;
}

std::string Arc_CfgGetAccessEntry() {
    return config()->accessEntry.get();
}

int Arc_CfgSetAccessEntry(std::string_view objectId) {
    return config()->accessEntry.set(objectId);
}

std::string Arc_CfgGetAppKey() {
    return config()->appKey.get();
}

int Arc_CfgSetAppKey(std::string_view key) {
    return config()->appKey.set(key);
}

std::string Arc_CfgGetUserUri() {
    return config()->userUri.get();
}

int Arc_CfgSetUserUri(std::string_view uri) {
    return config()->userUri.set(uri);
}

std::string Arc_CfgGetPassword() {
    return config()->password.get();
}

int Arc_CfgSetPassword(std::string_view password) {
    return config()->password.set(password);
}

std::string Arc_CfgGetDomain() {
    return config()->domain.get();
}

int Arc_CfgSetDomain(std::string_view domain) {
    return config()->domain.set(domain);
}

std::string Arc_CfgGetAppId() {
    return config()->appId;
}

std::string Arc_CfgGetDeviceId() {
    return config()->deviceId;
}
