#pragma once

#include "Common/String.h"

#include <map>
#include <mutex>

namespace Common {

/// Addresses that connections go to in place of others, configured as "from:to;from:to". Any thread may use it.
class HostMap {
public:
    /// Items without both sides are skipped.
    void setText(const String& text);
    String text();

    /// The replacement of `host`, or `host` itself.
    String map(const String& host);

private:
    std::mutex _mutex;
    String _text;
    std::map<String, String> _replacements;
};

} // namespace Common
