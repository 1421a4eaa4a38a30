#pragma once

#include "rtc/mvd/core/Vie.h"

#include <vector>

namespace rtc::mvd {

/// The sources that streams attach by name and share: cameras, which are captured while a stream uses them, and files
/// that play as cameras.
class CaptureTable {
public:
    CaptureTable(qivmme::ViECapture& capture, qivmme::ViECaptureObserver& observer)
        : _capture(capture), _observer(observer) {}

    bool isFull() const { return _entries.size() == MaxEntries; }
    /// NoCapture for a name that isn't listed.
    int idOf(std::string_view name) const;
    /// Empty for an id that isn't listed.
    std::string nameOf(int id) const;

    /// Lists a source of the device layer; NoCapture when the engine refuses it.
    int addCamera(std::string_view name);
    void addFile(int fileId, std::string_view path);
    void removeFile(int fileId);

    /// A camera's first user starts it, and its last one releases it.
    void addUser(int id, const qivmme::CaptureCapability& capability);
    void removeUser(int id);

private:
    static constexpr size_t MaxEntries = 8;

    struct Entry {
        int id;
        std::string name;
        int users = 0;
    };

    qivmme::ViECapture& _capture;
    qivmme::ViECaptureObserver& _observer;
    std::vector<Entry> _entries;
};

} // namespace rtc::mvd
