#pragma once

#include "rtc/external/src/Mpath/MpathSelector.h"

#include <vector>

namespace Mpath {

/// Makes selectors and has them send their reports, until they are closed. Any thread may use it.
class MpathDriver {
public:
    Common::Handle<MpathSelector> createSelector(const Common::Handle<MpathListener>& listener, bool readSwap,
                                                 bool writeSwap);

    /// To be called often; it serves each selector twice a second.
    void schedule();

private:
    struct Entry {
        Common::Handle<MpathSelector> selector;
        unsigned servedTicks;
    };

    std::vector<Common::Handle<MpathSelector>> takeDue();

    std::mutex _mutex;
    std::vector<Entry> _entries;
};

} // namespace Mpath
