#pragma once

#include <mutex>
#include <string>
#include <string_view>

namespace rtc {

/// A buffered file that is rolled by size. Lines that can't be written are dropped: a log has nobody to complain to.
class LogFile {
public:
    void setFolder(const std::string& folder);
    std::string folder() const;
    void setName(const std::string& name);
    void setRollSize(size_t bytes);
    void setBufferSize(size_t bytes);

    void write(std::string_view line);
    void flush();

private:
    void writeOut();

    mutable std::mutex _mutex;
    std::string _folder;
    std::string _name;
    size_t _rollSize = 100000;
    size_t _bufferSize = 4096;
    std::string _buffer;
};

} // namespace rtc
