#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace rtc {

/// Cuts a stream of bytes into the JSON objects in it, by their braces. What lies between objects is skipped. It
/// doesn't check that an object is valid, but one that breaks off is dropped as soon as that shows, so that it costs at
/// most the next one too.
class JsonFramer {
public:
    static constexpr size_t MaxObjectSize = 1 << 20;

    /// The objects that these bytes complete. How the stream is split into calls makes no difference.
    std::vector<std::string> feed(std::string_view bytes);
    /// An object has outgrown MaxObjectSize; from there on nothing is read.
    bool hasOverflowed() const { return _overflowed; }

private:
    /// True when the byte ends the object.
    bool take(char byte);
    void takeInString(char byte);
    void drop();

    std::string _object;
    size_t _depth = 0;
    char _lastToken = 0; ///< the last byte outside strings that is no blank
    bool _inString = false;
    bool _escaped = false;
    bool _overflowed = false;
};

} // namespace rtc
