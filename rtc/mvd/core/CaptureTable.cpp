#include "rtc/mvd/core/CaptureTable.h"

#include <algorithm>

namespace rtc::mvd {

int CaptureTable::idOf(std::string_view name) const {
    const auto entry = std::ranges::find(_entries, name, &Entry::name);
    return entry == _entries.end() ? NoCapture : entry->id;
}

std::string CaptureTable::nameOf(int id) const {
    const auto entry = std::ranges::find(_entries, id, &Entry::id);
    return entry == _entries.end() ? std::string() : entry->name;
}

int CaptureTable::addCamera(std::string_view name) {
    int id = NoCapture;
    if (_capture.AllocateCaptureDevice(name, id) != 0)
        return NoCapture;
    _entries.push_back({id, std::string(name)});
    return id;
}

void CaptureTable::addFile(int fileId, std::string_view path) {
    _entries.push_back({fileId, std::string(path)});
}

void CaptureTable::removeFile(int fileId) {
    std::erase_if(_entries, [fileId](const Entry& entry) { return entry.id == fileId; });
}

void CaptureTable::addUser(int id, const qivmme::CaptureCapability& capability) {
    const auto entry = std::ranges::find(_entries, id, &Entry::id);
    if (entry == _entries.end() || ++entry->users > 1 || isFileId(id))
        return;
    _capture.StartCapture(id, capability);
    _capture.RegisterObserver(id, _observer);
}

void CaptureTable::removeUser(int id) {
    const auto entry = std::ranges::find(_entries, id, &Entry::id);
    if (entry == _entries.end() || --entry->users > 0 || isFileId(id))
        return;
    _capture.DeregisterObserver(id);
    _capture.StopCapture(id);
    _capture.ReleaseCaptureDevice(id);
    _entries.erase(entry);
}

} // namespace rtc::mvd
