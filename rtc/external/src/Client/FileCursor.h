#pragma once

#include "Common/Stream.h"

#include <algorithm>

namespace Client {

/// After a long outage a file stream starts again from the last position that its sender knows to have arrived, so a
/// FileListener can be given bytes a second time. One that ignores positions passes every piece through this.
class FileCursor {
public:
    /// The part of the piece at `pos` that has not been seen; it may be empty.
    Common::Stream takeNew(long long pos, const Common::Stream& data) {
        const auto seen = static_cast<int>(std::clamp<long long>(_end - pos, 0, data.size()));
        _end = std::max(_end, pos + data.size());
        return data.slice(seen, data.size() - seen);
    }

private:
    long long _end = 0;
};

} // namespace Client
