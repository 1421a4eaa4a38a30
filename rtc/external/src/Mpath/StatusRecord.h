#pragma once

#include "rtc/external/src/Mpath/MpathChannel.h"
#include "rtc/external/src/Mpath/PathChoice.h"

#include <string>

namespace Mpath {

/// The history of a selector's choices as comma-separated lines: one for each change, else one a minute.
class StatusRecord {
public:
    void note(int chosen, Paths& paths, double baseDelay, unsigned now);
    const std::string& text() const { return _text; }

private:
    std::string _text = "Time,Path,Send0,Loss0,Delay0,Send1,Loss1,Delay1,Send2,Loss2,Delay2,Send3,Loss3,Delay3\n";
    std::optional<unsigned> _lastTicks;
    int _lastChosen = NoPath;
};

} // namespace Mpath
