#include "rtc/external/src/Mpath/MpathDriver.h"

#include "Common/Time.h"

using namespace Common;

namespace Mpath {
namespace {

constexpr unsigned ServicePeriodMs = 500;

} // namespace

Handle<MpathSelector> MpathDriver::createSelector(const Handle<MpathListener>& listener, bool readSwap,
                                                  bool writeSwap) {
    const auto selector = makeHandle<MpathSelector>(listener, readSwap, writeSwap);
    const std::lock_guard lock(_mutex);
    _entries.push_back({selector, getCurTicks()});
    return selector;
}

void MpathDriver::schedule() {
    for (const Handle<MpathSelector>& selector : takeDue())
        selector->sendReports();
}

std::vector<Handle<MpathSelector>> MpathDriver::takeDue() {
    const std::lock_guard lock(_mutex);
    std::erase_if(_entries, [](const Entry& entry) { return entry.selector->isClosed(); });
    const unsigned now = getCurTicks();
    std::vector<Handle<MpathSelector>> due;
    for (Entry& entry : _entries) {
        if (now - entry.servedTicks >= ServicePeriodMs) {
            entry.servedTicks = now;
            due.push_back(entry.selector);
        }
    }
    return due;
}

} // namespace Mpath
