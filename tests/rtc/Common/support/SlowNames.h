#pragma once

#include "Common/Containers.h"

#include <atomic>
#include <memory>

namespace support {

/// Stands in for the system's resolver while it lives. A look-up lasts until the test lets it end.
class SlowNames {
public:
    /// Every name has these addresses; without any, it is unknown.
    explicit SlowNames(Common::StrSet addresses = {"127.0.0.1"});
    /// Ends the look-ups that are under way.
    ~SlowNames();
    SlowNames(const SlowNames&) = delete;
    SlowNames& operator=(const SlowNames&) = delete;

    /// Ends the look-ups that are under way, and makes those that follow quick.
    void answer();
    /// Makes those that follow slow again.
    void hang();
    int lookups() const { return _state->lookups; }

private:
    struct Turn {
        std::atomic<bool> answers = false;
    };
    /// A look-up may outlast the test.
    struct State {
        std::atomic<int> lookups = 0;
        std::atomic<std::shared_ptr<Turn>> turn;
    };

    const std::shared_ptr<State> _state = std::make_shared<State>();
};

} // namespace support
