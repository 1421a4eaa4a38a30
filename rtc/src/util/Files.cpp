#include "rtc/src/util/Files.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

class File {
public:
    File(const std::string& path, int flags) : _fd(open(path.c_str(), flags | O_CLOEXEC, S_IRUSR | S_IWUSR)) {}
    ~File() {
        if (_fd >= 0)
            close(_fd);
    }
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    std::optional<std::string> readAll() const {
        std::string bytes;
        char block[16384];
        while (const ssize_t count = TEMP_FAILURE_RETRY(read(_fd, block, sizeof block))) {
            if (count < 0)
                return std::nullopt;
            bytes.append(block, count);
        }
        return bytes;
    }

    bool writeAll(std::string_view bytes) const {
        while (!bytes.empty()) {
            const ssize_t count = TEMP_FAILURE_RETRY(write(_fd, bytes.data(), bytes.size()));
            if (count <= 0)
                return false;
            bytes.remove_prefix(count);
        }
        return _fd >= 0;
    }

    bool sync() const { return fsync(_fd) == 0; }

private:
    const int _fd;
};

} // namespace

std::optional<ZOS_FILE_INFO> Zos_FileStat(const std::string& path) {
    struct stat status {};
    if (stat(path.c_str(), &status) != 0 || !(S_ISREG(status.st_mode) || S_ISDIR(status.st_mode)))
        return std::nullopt;
    return ZOS_FILE_INFO{S_ISDIR(status.st_mode), static_cast<uint64_t>(status.st_size), status.st_mtime};
}

bool Zos_FileIsExist(const std::string& path) {
    const auto info = Zos_FileStat(path);
    return info && !info->isFolder;
}

uint64_t Zos_FileSizeByPath(const std::string& path) {
    const auto info = Zos_FileStat(path);
    return info && !info->isFolder ? info->size : 0;
}

int Zos_FileRemove(const std::string& path) {
    return Zos_Result(unlink(path.c_str()) == 0);
}

std::optional<std::string> Zos_FileLoad(const std::string& path) {
    return File(path, O_RDONLY).readAll();
}

int Zos_FileSave(const std::string& path, std::string_view bytes) {
    const File file(path, O_WRONLY | O_CREAT | O_TRUNC);
    return Zos_Result(file.writeAll(bytes) && file.sync());
}

int Zos_FileAppend(const std::string& path, std::string_view bytes) {
    return Zos_Result(File(path, O_WRONLY | O_CREAT | O_APPEND).writeAll(bytes));
}

bool Zos_DirIsExist(const std::string& path) {
    const auto info = Zos_FileStat(path);
    return info && info->isFolder;
}

int Zos_DirMake(const std::string& path) {
    std::error_code ignored;
    fs::create_directories(path, ignored);
    return Zos_Result(Zos_DirIsExist(path));
}

std::vector<std::string> Zos_DirRead(const std::string& path) {
    std::vector<std::string> names;
    std::error_code error;
    for (fs::directory_iterator entry(path, error), end; !error && entry != end; entry.increment(error))
        names.push_back(entry->path().filename());
    std::sort(names.begin(), names.end());
    return names;
}

int Zos_DirClean(const std::string& path) {
    std::error_code error;
    for (const std::string& name : Zos_DirRead(path))
        fs::remove_all(fs::path(path) / name, error);
    return Zos_Result(Zos_DirIsExist(path) && fs::is_empty(path, error));
}
