#pragma once

#include "rtc/src/util/Result.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Whole files and folders, without exceptions. New files are for their owner alone (mode 0600), since they hold
// accounts and logs. Reading or writing piece by piece is left to <fstream>.

struct ZOS_FILE_INFO {
    bool isFolder = false;
    uint64_t size = 0;
    /// In seconds since 1970.
    int64_t modified = 0;
};

/// None unless the path names a regular file or a folder.
std::optional<ZOS_FILE_INFO> Zos_FileStat(const std::string& path);
/// Whether the path names a regular file.
bool Zos_FileIsExist(const std::string& path);
/// 0 when there is no such file.
uint64_t Zos_FileSizeByPath(const std::string& path);
int Zos_FileRemove(const std::string& path);

std::optional<std::string> Zos_FileLoad(const std::string& path);
/// Creates or truncates the file, and returns when the bytes are on the disk.
int Zos_FileSave(const std::string& path, std::string_view bytes);
int Zos_FileAppend(const std::string& path, std::string_view bytes);

bool Zos_DirIsExist(const std::string& path);
/// Makes the missing folders above it too; succeeds when the folder exists afterwards.
int Zos_DirMake(const std::string& path);
/// The names in a folder, sorted; none of them when it can't be read.
std::vector<std::string> Zos_DirRead(const std::string& path);
/// Deletes everything below the folder and keeps it. Links are removed, not followed.
int Zos_DirClean(const std::string& path);
