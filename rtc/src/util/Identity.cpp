#include "rtc/src/util/Identity.h"

#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/util/Files.h"

#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <random>

namespace {

constexpr size_t DeviceIdLength = 40;
constexpr std::string_view HexDigits = "0123456789abcdef";

struct Identity {
    std::mutex mutex;
    std::string deviceIdFile;
    std::string deviceId;
    std::string appId;
};

Identity& theIdentity() {
    return rtc::immortal<Identity>();
}

std::string defaultFile() {
    if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data)
        return std::string(data) + "/mirovo/device-id";
    const char* home = std::getenv("HOME");
    return home && *home ? std::string(home) + "/.local/share/mirovo/device-id" : "";
}

std::string loadOrMake(const std::string& file) {
    std::string id = Zos_FileLoad(file).value_or("");
    if (id.size() == DeviceIdLength && id.find_first_not_of(HexDigits) == std::string::npos)
        return id;

    std::random_device random("/dev/urandom");
    id.resize(DeviceIdLength);
    for (char& digit : id)
        digit = HexDigits[random() % HexDigits.size()];
    Zos_DirMake(std::filesystem::path(file).parent_path());
    // A damaged file goes first, or the new one would inherit its mode.
    Zos_FileRemove(file);
    Zos_FileSave(file, id);
    return id;
}

} // namespace

std::string Zos_GetDeviceId() {
    Identity& identity = theIdentity();
    const std::lock_guard lock(identity.mutex);
    if (identity.deviceId.empty())
        identity.deviceId = loadOrMake(identity.deviceIdFile.empty() ? defaultFile() : identity.deviceIdFile);
    return identity.deviceId;
}

void Zos_CfgSetDeviceIdFile(const std::string& path) {
    const std::lock_guard lock(theIdentity().mutex);
    theIdentity().deviceIdFile = path;
    theIdentity().deviceId.clear();
}

std::string Zos_GetAppId() {
    const std::lock_guard lock(theIdentity().mutex);
    return theIdentity().appId.empty() ? "UNKNOWN" : theIdentity().appId;
}

void Zos_CfgSetAppId(const std::string& id) {
    const std::lock_guard lock(theIdentity().mutex);
    theIdentity().appId = id;
}
