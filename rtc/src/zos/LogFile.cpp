#include "rtc/src/zos/LogFile.h"

#include "rtc/src/util/Files.h"

#include <cstdio>
#include <filesystem>

namespace rtc {

void LogFile::setFolder(const std::string& folder) {
    const std::lock_guard lock(_mutex);
    writeOut();
    _folder = folder;
}

std::string LogFile::folder() const {
    const std::lock_guard lock(_mutex);
    return _folder;
}

void LogFile::setName(const std::string& name) {
    const std::lock_guard lock(_mutex);
    writeOut();
    _name = name;
}

void LogFile::setRollSize(size_t bytes) {
    const std::lock_guard lock(_mutex);
    _rollSize = bytes;
}

void LogFile::setBufferSize(size_t bytes) {
    const std::lock_guard lock(_mutex);
    writeOut();
    _bufferSize = bytes;
}

void LogFile::write(std::string_view line) {
    const std::lock_guard lock(_mutex);
    if (_name.empty())
        return;
    _buffer += line;
    if (_buffer.size() >= _bufferSize)
        writeOut();
}

void LogFile::flush() {
    const std::lock_guard lock(_mutex);
    writeOut();
}

// The file is opened anew each time, so the log goes on when its folder has been emptied.
void LogFile::writeOut() {
    if (_buffer.empty())
        return;
    const std::string path = std::filesystem::path(_folder) / _name;
    if (Zos_FileSizeByPath(path) > _rollSize)
        std::rename(path.c_str(), (path + ".1").c_str());
    Zos_FileAppend(path, _buffer);
    _buffer.clear();
}

} // namespace rtc
