#include "rtc/sessions/rse/call/RseFileMgr.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/toolbox/ByteReader.h"

#include <optional>

using rtc::ByteReader, rtc::ByteSpan, rtc::rseLog;

namespace Lumarc {
namespace {

constexpr uint32_t Boundary = 0xFF20FE30;

/// None unless the field's one zero byte is its last.
std::optional<std::string> readText(ByteReader& reader) {
    const std::string_view field = reader.text(reader.u8());
    if (field.empty() || field.find('\0') != field.size() - 1)
        return std::nullopt;
    return std::string(field.substr(0, field.size() - 1));
}

bool refuse(const char* field) {
    rseLog.error("Receive invalid %s.", field);
    return false;
}

} // namespace

bool RseFileMgr::Receive(ByteSpan packet) {
    ByteReader reader(packet);
    const ByteSpan chunk = reader.bytes(reader.u16());
    std::unique_lock lock(_mutex);
    if (!_current || !reader.ok() || !reader.atEnd())
        return takeHeader(packet);

    const RseFile::Progress progress = _current->Write(chunk);
    if (progress == RseFile::Progress::More)
        return true;
    const std::unique_ptr<RseFile> file = std::move(_current);
    lock.unlock();
    if (progress == RseFile::Progress::Failed) {
        rseLog.error("Receive <%s> failed.", file->name().c_str());
        return false;
    }
    _onFile(*file);
    return true;
}

bool RseFileMgr::takeHeader(ByteSpan packet) {
    ByteReader reader(packet);
    if (reader.u32() != Boundary)
        return refuse("boundary");
    const auto name = readText(reader);
    if (!name)
        return refuse("file name");
    const auto userData = readText(reader);
    if (!userData)
        return refuse("user data");
    const uint32_t length = reader.u32();
    if (!reader.ok())
        return refuse("file length");
    if (reader.u32() != Boundary || !reader.atEnd())
        return refuse("boundary");
    _current = std::make_unique<RseFile>(_folder, *name, *userData, length);
    rseLog.error("Receive new <%s>.", name->c_str());
    return true;
}

} // namespace Lumarc
