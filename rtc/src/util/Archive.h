#pragma once

#include "rtc/src/util/Result.h"

#include <memory>
#include <string>

struct archive;

/// A tar archive that is being written.
struct ZOS_ACV {
    std::string path;
    std::unique_ptr<archive, int (*)(archive*)> writer;
};

/// Null when the file can't be made.
std::unique_ptr<ZOS_ACV> Zos_AcvNew(const std::string& path, bool gzip);
/// Adds a file, or a folder with all below it, under the last name of its path. Links inside a folder and the archive
/// itself are left out. A file that can't be read fails the call, but the others are still added.
int Zos_AcvAddPath(ZOS_ACV& acv, const std::string& path);
/// Finishes the archive; only now is it known whether all of it could be written.
int Zos_AcvEnd(std::unique_ptr<ZOS_ACV> acv);
