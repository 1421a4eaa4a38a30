#include "rtc/src/util/RotatingLog.h"

#include "rtc/src/util/Files.h"

namespace rtc {
namespace {

constexpr uint32_t LinesPerFile = 100'000;

} // namespace

std::string RotatingLog::otherOfTwo(const std::string& full) {
    std::string other = full;
    char& digit = other.at(full.size() - std::string_view("0.log").size());
    digit = digit == '0' ? '1' : '0';
    return other;
}

bool RotatingLog::open(const std::string& path) {
    _file.close();
    // One that was made readable for others would stay so if it were only emptied.
    Zos_FileRemove(path);
    // Unlike Zos_FileSave this doesn't wait for the disk, on which a media thread may depend here.
    if (Zos_FileAppend(path, {}) == ZOS_OK)
        _file.open(path, std::ios::binary);
    _path = path;
    _lines = 0;
    _bytes = 0;
    return isOpen();
}

bool RotatingLog::isFull() const {
    return _lines == LinesPerFile || _bytes >= _bytesPerFile;
}

bool RotatingLog::write(std::string_view line) {
    if (!isOpen() || (isFull() && !open(_successor(_path))))
        return false;
    _file << line << '\n';
    ++_lines;
    _bytes += line.size() + 1;
    return true;
}

} // namespace rtc
