#include "rtc/mme/Mme.h"

#include "rtc/mme/srtp/SrtpLibrary.h"
#include "rtc/src/toolbox/Immortal.h"
#include "rtc/src/util/Files.h"
#include "rtc/src/zos/Slots.h"

#include <future>
#include <mutex>

using rtc::mmeLog;

namespace {

constexpr uint32_t MmeSlot = 80;

/// Exists from the start to the stop.
struct MME_ENV {};

/// The library's start and its self-tests take longer than all the rest of an app's launch, so they run beside it; a
/// session that comes too early waits. Without a thread for it, the first session starts the library. Being static,
/// this also makes the process's exit wait.
std::future<std::unique_ptr<rtc::SrtpLibrary>>& srtpLibrary() {
    static std::future<std::unique_ptr<rtc::SrtpLibrary>> library;
    return library;
}

/// Keeps a start and a stop from working on the file at the same time.
struct StartAndStop : std::mutex {};

std::string provisionFile() {
    const std::string folder = Mme_CfgGetProfDir();
    Zos_DirMake(folder);
    return folder + "/mme.ini";
}

} // namespace

int Mme_Start() {
    const std::lock_guard lock(rtc::immortal<StartAndStop>());
    if (!Zos_SysEnvLocate<MME_ENV>(MmeSlot)) {
        if (!Zos_SysEnvAttach<MME_ENV>(MmeSlot)) {
            Zos_LogError("mme attach environment.");
            return ZOS_FAILED;
        }
        srtpLibrary() =
            std::async(std::launch::async | std::launch::deferred, [] { return std::make_unique<rtc::SrtpLibrary>(); });
#ifdef __SANITIZE_THREAD__
        // libsrtp's start loads and unloads modules. The sanitizer remembers what was written to them, and would see a
        // race with the next library that is loaded at their address.
        srtpLibrary().wait();
#endif
        if (const std::string path = provisionFile(); Mme_ProvisionLoad(path) != ZOS_OK)
            mmeLog.error("mme load provision %s.", path.c_str());
    }
    mmeLog.info("MME Version %s", Mme_GetVersion());
    return ZOS_OK;
}

void Mme_Stop() {
    const std::lock_guard lock(rtc::immortal<StartAndStop>());
    // Without a start nothing was loaded, and saving would put the defaults in place of the user's values.
    if (!Zos_SysEnvLocate<MME_ENV>(MmeSlot))
        return;
    if (const std::string path = provisionFile(); Mme_ProvisionSave(path) != ZOS_OK)
        mmeLog.error("mme save provision %s.", path.c_str());
    Mme_ProvisionFree();
    srtpLibrary() = {};
    Zos_SysEnvDetach(MmeSlot);
}

const char* Mme_GetVersion() {
    return "77d3775(160511)";
}
