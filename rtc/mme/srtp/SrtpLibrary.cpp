#include "rtc/mme/srtp/SrtpLibrary.h"

#include "rtc/src/toolbox/Immortal.h"

#include <mutex>
#include <srtp2/srtp.h>

namespace rtc {
namespace {

struct Users {
    std::mutex mutex;
    int count = 0;
};

} // namespace

SrtpLibrary::SrtpLibrary() {
    auto& users = immortal<Users>();
    const std::lock_guard lock(users.mutex);
    // A failure shows when a session is made.
    if (users.count++ == 0)
        srtp_init();
}

SrtpLibrary::~SrtpLibrary() {
    auto& users = immortal<Users>();
    const std::lock_guard lock(users.mutex);
    if (--users.count == 0)
        srtp_shutdown();
}

} // namespace rtc
