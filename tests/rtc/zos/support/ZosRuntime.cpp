#include "tests/rtc/zos/support/ZosRuntime.h"

#include "rtc/src/util/Identity.h"
#include "rtc/src/zos/Log.h"
#include "rtc/src/zos/System.h"
#include "tests/support/Eventually.h"

namespace support {

struct ZosRuntime::Lines {
    std::mutex mutex;
    std::string text;
};

ZosRuntime::ZosRuntime(bool timerActive) : _lines(std::make_shared<Lines>()) {
    Zos_CfgSetDeviceIdFile(folder / "device-id");
    Zos_CfgSetLogDir(folder.path());
    Zos_CfgSetLogFunc([lines = _lines](const std::string& line) {
        const std::lock_guard lock(lines->mutex);
        lines->text += line;
    });
    Zos_CfgSetMainQueue(_loop);
    Zos_CfgSetTimerActive(timerActive);
    Zos_SysInit();
}

ZosRuntime::~ZosRuntime() {
    Zos_SysDestroy();
    Zos_CfgSetMainQueue(nullptr);
    Zos_CfgSetLogFunc(nullptr);
    Zos_CfgSetLogFile("");
}

bool ZosRuntime::runUntil(const std::function<bool()>& condition) {
    return eventually(condition, [this] { _loop->runDue(); });
}

bool ZosRuntime::logged(std::string_view text) const {
    const std::lock_guard lock(_lines->mutex);
    return _lines->text.find(text) != std::string::npos;
}

} // namespace support
