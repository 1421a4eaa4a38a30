#pragma once

#include <cstdint>
#include <fstream>
#include <functional>
#include <string>
#include <string_view>

namespace rtc {

/// A log of lines that can't fill the disk: after 100,000 lines, or a number of bytes, it goes on in another of its
/// files. Each file is emptied when its turn comes, and is for its owner alone. It has no lock.
class RotatingLog {
public:
    /// Which file follows the one at this path, which is full.
    using Successor = std::function<std::string(const std::string& full)>;

    /// "<name>0.log" and "<name>1.log" take turns.
    static std::string otherOfTwo(const std::string& full);

    static constexpr uint64_t Unlimited = UINT64_MAX;

    explicit RotatingLog(Successor successor = otherOfTwo, uint64_t bytesPerFile = Unlimited)
        : _successor(std::move(successor)), _bytesPerFile(bytesPerFile) {}

    /// Closes the file that is open, empties this one and writes to it from now on.
    bool open(const std::string& path);
    void close() { _file.close(); }
    bool isOpen() const { return _file.is_open(); }
    /// The last that was to be opened.
    const std::string& path() const { return _path; }

    /// Writes the line and a line feed. False while no file is open.
    bool write(std::string_view line);
    void flush() { _file.flush(); }
    /// Of the file that is open.
    uint32_t lines() const { return _lines; }

private:
    bool isFull() const;

    const Successor _successor;
    const uint64_t _bytesPerFile;
    std::ofstream _file;
    std::string _path;
    uint32_t _lines = 0;
    uint64_t _bytes = 0;
};

} // namespace rtc
