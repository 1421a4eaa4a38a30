#include "rtc/sessions/rse/call/RseFile.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/zos/Time.h"

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

using rtc::rseLog;

namespace Lumarc {

RseFile::RseFile(std::string folder, std::string name, std::string userData, uint64_t length)
    : _folder(std::move(folder)), _name(std::move(name)), _userData(std::move(userData)), _length(length) {}

RseFile::Progress RseFile::Write(rtc::ByteSpan content) {
    if (!_file && !create()) {
        rseLog.error("Write open <%s>.", _name.c_str());
        return Progress::Failed;
    }
    if (_written + content.size() > _length) {
        rseLog.error("Write <%s> too long.", _name.c_str());
        return Progress::Failed;
    }
    if (std::fwrite(content.data(), 1, content.size(), _file.get()) != content.size() ||
        std::fflush(_file.get()) != 0) {
        rseLog.error("Write <%s>.", _name.c_str());
        return Progress::Failed;
    }
    _written += content.size();
    rseLog.print(ZOS_LOG_FUNC, "Write <%s> %zu:%zu.", _name.c_str(), size_t(_written), size_t(_length));
    return _written < _length ? Progress::More : Progress::Complete;
}

// The name is the time in seconds, and a counter for further files of that second.
bool RseFile::create() {
    const std::string first = _folder + "/" + std::to_string(Zos_Time());
    for (unsigned count = 0;; ++count) {
        _path = count == 0 ? first : first + "-" + std::to_string(count);
        const int descriptor = ::open(_path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (descriptor >= 0) {
            _file.reset(::fdopen(descriptor, "wb"));
            if (!_file)
                ::close(descriptor);
            return _file != nullptr;
        }
        if (errno != EEXIST)
            return false;
    }
}

} // namespace Lumarc
