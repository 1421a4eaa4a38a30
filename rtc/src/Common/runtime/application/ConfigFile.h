#pragma once

#include "Common/Containers.h"

#include <optional>

namespace Common {

/// A file of "key = value" lines that is read again whenever its size or its time has changed.
class ConfigFile {
public:
    /// An empty path stands for no file.
    explicit ConfigFile(const String& path) : _path(path) {}

    /// Nothing when the file is as it was, or can't be read.
    std::optional<StrStrMap> readIfChanged();

private:
    const String _path;
    long long _size = 0;
    long _changed = 0;
};

/// The bytes of a file; nothing when it can't be opened.
std::optional<String> readWholeFile(const String& path);

} // namespace Common
