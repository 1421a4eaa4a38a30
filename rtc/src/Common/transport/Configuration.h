#pragma once

#include "Common/Containers.h"
#include "Common/String.h"

#include <climits>
#include <mutex>
#include <optional>

namespace Common {

/// An application's settings from their three sources: the configuration server, the program, and the configuration
/// file. Any thread may use it.
class Configuration {
public:
    /// `prefixes` end in a dot and are tried in order.
    Configuration(StrVec prefixes, StrStrMap initial);

    /// A setting: the server's value for `key`, else the first one found behind one of the prefixes.
    std::optional<String> find(const String& key) const;
    /// Empty when the setting is absent.
    String text(const String& key) const;
    /// `fallback` when the setting is absent, 0 when it is no number; and then brought within the bounds.
    int number(const String& key, int fallback, int lowest = INT_MIN, int highest = INT_MAX) const;

    std::optional<String> findFromServer(const String& key) const;
    /// The very key, as the program has set it, else from the file.
    std::optional<String> findExact(const String& key) const;
    /// An empty value removes what the program has set.
    void set(const String& key, const String& value);

    void replaceFileValues(StrStrMap values);
    /// False when they are the same as before.
    bool replaceServerValues(const StrStrMap& values);

private:
    const StrVec _prefixes;
    mutable std::mutex _mutex;
    StrStrMap _server;
    StrStrMap _program;
    StrStrMap _file;
};

} // namespace Common
