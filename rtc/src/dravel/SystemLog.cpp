#include "rtc/src/dravel/SystemLog.h"

#include "rtc/src/toolbox/Immortal.h"

#include <mutex>
#include <set>
#include <syslog.h>
#include <zmq.h>

namespace dravel {
namespace {

/// The system log keeps the pointer that it is given, and another thread may be writing with the previous one.
struct Idents {
    std::mutex mutex;
    std::set<std::string> used;
};

} // namespace

void setLogIdent(const std::string& ident) {
    Idents& idents = rtc::immortal<Idents>();
    const std::lock_guard lock(idents.mutex);
    openlog(idents.used.insert(ident).first->c_str(), LOG_PID | LOG_PERROR, LOG_USER);
}

void logInfo(const std::string& text) {
    syslog(LOG_INFO, "%s", text.c_str());
}

void logError(const std::string& step, const char* source, int line) {
    syslog(LOG_ERR, "%s:%d(%s):%s", source, line, zmq_strerror(zmq_errno()), step.c_str());
}

} // namespace dravel
