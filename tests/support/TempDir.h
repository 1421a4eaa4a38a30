#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace support {

/// A new, empty folder that is removed with all that is in it.
class TempDir {
public:
    TempDir();
    ~TempDir();
    TempDir(const TempDir&) = delete;
    TempDir& operator=(const TempDir&) = delete;

    const std::filesystem::path& path() const { return _path; }
    std::string operator/(std::string_view name) const { return _path / name; }

private:
    std::filesystem::path _path;
};

/// The bytes of a file; none when it can't be read.
std::string readFile(const std::filesystem::path& path);
void writeFile(const std::filesystem::path& path, std::string_view bytes);

} // namespace support
