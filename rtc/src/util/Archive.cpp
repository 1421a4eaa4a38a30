#include "rtc/src/util/Archive.h"

#include "rtc/src/util/Files.h"

#include <archive.h>
#include <archive_entry.h>
#include <filesystem>

namespace fs = std::filesystem;

namespace {

bool writeEntry(ZOS_ACV& acv, const fs::path& name, const ZOS_FILE_INFO& info, std::string_view bytes) {
    const std::unique_ptr<archive_entry, decltype(&archive_entry_free)> entry(archive_entry_new(), &archive_entry_free);
    archive_entry_copy_pathname(entry.get(), name.c_str());
    archive_entry_set_mode(entry.get(), info.isFolder ? AE_IFDIR | 0700 : AE_IFREG | 0600);
    archive_entry_set_size(entry.get(), std::ssize(bytes));
    archive_entry_set_mtime(entry.get(), info.modified, 0);
    // A warning only says that the name is stored as plain bytes.
    return archive_write_header(acv.writer.get(), entry.get()) >= ARCHIVE_WARN &&
           (bytes.empty() || archive_write_data(acv.writer.get(), bytes.data(), bytes.size()) == std::ssize(bytes));
}

bool add(ZOS_ACV& acv, const fs::path& path, const fs::path& name) {
    const auto info = Zos_FileStat(path);
    if (!info)
        return false;
    if (!info->isFolder) {
        // Read before the header is written, which states the size: a log may be growing.
        const auto bytes = Zos_FileLoad(path);
        return bytes && writeEntry(acv, name, *info, *bytes);
    }
    bool complete = writeEntry(acv, name, *info, {});
    for (const std::string& child : Zos_DirRead(path)) {
        std::error_code ignored;
        if (!fs::is_symlink(path / child, ignored) && !fs::equivalent(path / child, acv.path, ignored))
            complete &= add(acv, path / child, name / child);
    }
    return complete;
}

} // namespace

std::unique_ptr<ZOS_ACV> Zos_AcvNew(const std::string& path, bool gzip) {
    auto acv = std::make_unique<ZOS_ACV>(ZOS_ACV{path, {archive_write_new(), &archive_write_free}});
    archive* writer = acv->writer.get();
    // Made by us first, so that it is as private as the files that go into it.
    const bool opened = Zos_FileSave(path, {}) == ZOS_OK &&
                        archive_write_set_format_pax_restricted(writer) == ARCHIVE_OK &&
                        (!gzip || archive_write_add_filter_gzip(writer) == ARCHIVE_OK) &&
                        archive_write_open_filename(writer, path.c_str()) == ARCHIVE_OK;
    return opened ? std::move(acv) : nullptr;
}

int Zos_AcvAddPath(ZOS_ACV& acv, const std::string& path) {
    std::error_code error;
    fs::path whole = fs::absolute(path, error).lexically_normal();
    if (!whole.has_filename())
        whole = whole.parent_path();
    return Zos_Result(!error && add(acv, path, whole.filename()));
}

int Zos_AcvEnd(std::unique_ptr<ZOS_ACV> acv) {
    return Zos_Result(acv && archive_write_close(acv->writer.get()) == ARCHIVE_OK);
}
