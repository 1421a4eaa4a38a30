#include "rtc/src/Common/net/HostMap.h"

namespace Common {

void HostMap::setText(const String& text) {
    const std::lock_guard lock(_mutex);
    if (text == _text)
        return;
    _text = text;
    _replacements.clear();
    for (int start = 0; start < text.size();) {
        const int end = text.find(';', start);
        const String item = text.substr(start, end < 0 ? -1 : end - start);
        start += item.size() + 1;

        const int colon = item.find(':');
        if (colon < 0)
            continue;
        String from = item.substr(0, colon);
        String to = item.substr(colon + 1);
        from.trim();
        to.trim();
        if (!from.empty() && !to.empty())
            _replacements[from] = to;
    }
}

String HostMap::text() {
    const std::lock_guard lock(_mutex);
    return _text;
}

String HostMap::map(const String& host) {
    const std::lock_guard lock(_mutex);
    const auto replacement = _replacements.find(host);
    return replacement == _replacements.end() ? host : replacement->second;
}

} // namespace Common
