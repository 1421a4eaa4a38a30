#pragma once

namespace vyx {

/// Collects the results of a row of calls into a media component, all of which are made whatever the ones before gave.
class Results {
public:
    Results& operator<<(int result) {
        _failed |= result != 0;
        return *this;
    }
    bool failed() const { return _failed; }

private:
    bool _failed = false;
};

} // namespace vyx
