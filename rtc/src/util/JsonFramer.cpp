#include "rtc/src/util/JsonFramer.h"

#include <utility>

namespace rtc {

std::vector<std::string> JsonFramer::feed(std::string_view bytes) {
    std::vector<std::string> objects;
    for (const char byte : bytes) {
        _overflowed = _overflowed || _object.size() >= MaxObjectSize;
        if (_overflowed)
            break;
        if (take(byte))
            objects.push_back(std::exchange(_object, {}));
    }
    return objects;
}

bool JsonFramer::take(char byte) {
    if (_inString) {
        takeInString(byte);
        return false;
    }
    const bool valueMayBegin = _lastToken == ':' || _lastToken == '[' || _lastToken == ',';
    if (byte == '{' && !valueMayBegin)
        drop();
    if (_depth == 0 && byte != '{')
        return false;

    _object += byte;
    if (static_cast<unsigned char>(byte) > ' ')
        _lastToken = byte;
    _inString = byte == '"';
    if (byte == '{')
        ++_depth;
    return byte == '}' && --_depth == 0;
}

void JsonFramer::takeInString(char byte) {
    if (byte == '\r' || byte == '\n') // no JSON string holds these unescaped
        return drop();
    _object += byte;
    _inString = _escaped || byte != '"';
    _escaped = !_escaped && byte == '\\';
}

void JsonFramer::drop() {
    *this = {};
}

} // namespace rtc
