#pragma once

#include "Common/Containers.h"
#include "Common/String.h"

#include <mutex>
#include <optional>

namespace Common {

/// The figures and texts that an application and its managers publish by name. Any thread may use it.
class Statistics {
public:
    /// An empty text removes the statistic.
    void set(const String& key, const String& text);
    void set(const String& key, long long number);
    /// A text that is no number counts as 0. Returns the sum.
    long long add(const String& key, long long delta);

    std::optional<String> find(const String& key) const;
    /// Adds those whose keys begin with `prefix` to `out`, whose own entries stay.
    void collect(const String& prefix, StrStrMap& out) const;

private:
    mutable std::mutex _mutex;
    StrStrMap _values;
};

} // namespace Common
