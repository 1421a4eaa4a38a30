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
    /// A batch that has taken the sent one's place meanwhile stays in any case.
    void finishUpload(bool delivered);

    void clear();

private:
    LogMessageMap _pending;
    LogMessageMap _uploading;
    long long _lastStamp = 0;
    unsigned _lastUploadTicks = 0;
    bool _uploadInFlight = false;
    // Since the last upload started. The first key can't tell: the note of a loss may get that of the sent batch.
    bool _batchReplaced = false;
};

} // namespace Common
