#include "rtc/mme/MmeConfig.h"

#include "rtc/mme/MmeLog.h"
#include "rtc/src/zos/Slots.h"

#include <atomic>
#include <mutex>
#include <utility>

namespace {

constexpr uint32_t MmeSlot = 80;
constexpr size_t MaxTextLength = 511;

class TextSetting {
public:
    explicit TextSetting(const char* fallback) : _fallback(fallback) {}

    std::string get() const {
        const std::lock_guard lock(_mutex);
        return _text.empty() ? _fallback : _text;
    }

    /// True when that has changed it.
    bool set(std::string_view text) {
        const std::lock_guard lock(_mutex);
        const std::string before = std::exchange(_text, text.substr(0, MaxTextLength));
        return before != _text;
    }

private:
    const char* const _fallback;
    mutable std::mutex _mutex;
    std::string _text;
};

struct MME_CFG {
    std::atomic<bool> dumpDebug = false;
    std::atomic<bool> traceToLog = true;
    std::atomic<bool> syncAudio = false;
    std::atomic<uint32_t> traceLevel = 5;
    TextSetting logFolder{"."};
    TextSetting profileFolder{"."};
    TextSetting traceFileName{"mme"};

    std::mutex listenerMutex;
    MME_TRACE_LISTENER traceListener;
};

std::shared_ptr<MME_CFG> config() {
    return Zos_SysCfgObtain<MME_CFG>(MmeSlot);
}

void announceTrace(std::optional<std::string_view> name, uint32_t level) {
    const auto settings = config();
    std::unique_lock lock(settings->listenerMutex);
    const MME_TRACE_LISTENER listener = settings->traceListener;
    lock.unlock();
    if (listener)
        listener(name, level);
}

} // namespace

std::string Mme_CfgGetLogDir() {
    return config()->logFolder.get();
}

int Mme_CfgSetLogDir(std::string_view folder) {
    config()->logFolder.set(folder);
    return ZOS_OK;
}

std::string Mme_CfgGetProfDir() {
    return config()->profileFolder.get();
}

int Mme_CfgSetProfDir(std::string_view folder) {
    config()->profileFolder.set(folder);
    return ZOS_OK;
}

uint32_t Mme_CfgGetLogLevel() {
    return rtc::mmeLog.mask();
}

int Mme_CfgSetLogLevel(uint32_t mask) {
    for (rtc::ModuleLog* log : {&rtc::mmeLog, &rtc::mvcLog, &rtc::mvdLog})
        log->setMask(mask);
    return ZOS_OK;
}

uint32_t Mme_CfgGetLogLevelX() {
    return config()->traceLevel;
}

int Mme_CfgSetLogLevelX(uint32_t level) {
    config()->traceLevel = level;
    announceTrace(std::nullopt, level);
    return ZOS_OK;
}

bool Mme_CfgGetTraceToLog() {
    return config()->traceToLog;
}

int Mme_CfgSetTraceToLog(bool on) {
    config()->traceToLog = on;
    return ZOS_OK;
}

std::string Mme_CfgGetLogFile() {
    return config()->traceFileName.get();
}

int Mme_CfgSetLogFile(std::string_view name) {
    if (config()->traceFileName.set(name))
        announceTrace(name.substr(0, MaxTextLength), 0);
    return ZOS_OK;
}

bool Mme_CfgGetSyncAudio() {
    return config()->syncAudio;
}

int Mme_CfgSetSyncAudio(bool on) {
    config()->syncAudio = on;
    return ZOS_OK;
}

int Mme_CfgSetDumpDebug(bool on) {
    config()->dumpDebug = on;
    return ZOS_OK;
}

void Mme_CfgSetTraceListener(MME_TRACE_LISTENER listener) {
    const auto settings = config();
    const std::lock_guard lock(settings->listenerMutex);
    settings->traceListener.swap(listener);
}
