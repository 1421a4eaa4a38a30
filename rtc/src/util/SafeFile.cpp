#include "rtc/src/util/SafeFile.h"

#include "rtc/src/util/Files.h"

#include <cstdio>

namespace {

std::string recoveryPath(const std::string& path) {
    return path + ".recovery";
}

int commit(const std::string& path, std::string_view bytes) {
    return Zos_Result(Zos_FileSave(path, bytes) == ZOS_OK && Zos_FileRemove(recoveryPath(path)) == ZOS_OK);
}

} // namespace

int Zos_SafeFileSave(const std::string& path, std::string_view bytes) {
    // The recovery file gets its name only when it is whole, so one that exists is valid.
    const std::string partial = recoveryPath(path) + ".part";
    if (Zos_FileSave(partial, bytes) != ZOS_OK || std::rename(partial.c_str(), recoveryPath(path).c_str()) != 0) {
        Zos_FileRemove(partial);
        return ZOS_FAILED;
    }
    return commit(path, bytes);
}

std::optional<std::string> Zos_SafeFileLoad(const std::string& path) {
    auto recovered = Zos_FileLoad(recoveryPath(path));
    if (!recovered)
        return Zos_FileLoad(path);
    commit(path, *recovered);
    return recovered;
}
