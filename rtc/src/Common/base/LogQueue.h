#pragma once

#include "Common/Log.h"

#include <optional>

namespace Common {

/// The entries that wait for the log server, and the state of their upload. It has no lock.
class LogQueue {
public:
    /// When too many wait, they take the place of the batch that is still to be delivered, behind a note of the loss.
    void add(long long ms, LogMessage message, bool hasServer);

    /// The batch to send now, if one is due. It counts as in flight up to finishUpload().
    std::optional<LogMessageMap> startUpload(unsigned ticks);
    /// `firstKey` tells the batch that was sent from one that has taken its place meanwhile.
    void finishUpload(long long firstKey, bool delivered);

    void clear();

private:
    LogMessageMap _pending;
    LogMessageMap _uploading;
    long long _lastStamp = 0;
    unsigned _lastUploadTicks = 0;
    bool _uploadInFlight = false;
};

} // namespace Common
