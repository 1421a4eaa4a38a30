#pragma once

#include "rtc/sessions/rse/call/RseFile.h"

#include <functional>
#include <mutex>

namespace Lumarc {

/// Takes in a call's file stream, on any thread. A file is one header packet and then chunks:
///
///     FF 20 FE 30 | length (8 bits) | name 00 | length (8 bits) | user data 00 | file length (32 bits) | FF 20 FE 30
///     length (16 bits) | content
class RseFileMgr {
public:
    using OnFile = std::function<void(const RseFile& file)>;

    /// `onFile` gets each file that is complete, inside `Receive` and with no lock held.
    RseFileMgr(std::string folder, OnFile onFile) : _folder(std::move(folder)), _onFile(std::move(onFile)) {}

    /// False for a packet that is refused. A new header, and a chunk that can't be written, end the current file.
    bool Receive(rtc::ByteSpan packet);

private:
    bool takeHeader(rtc::ByteSpan packet);

    const std::string _folder;
    const OnFile _onFile;
    std::mutex _mutex;
    std::unique_ptr<RseFile> _current;
};

} // namespace Lumarc
