#include "tests/rtc/external/services/Sample.h"

namespace {

std::string number(size_t value, size_t width) {
    return std::string(width - 1, '\0') + char(value);
}

std::string bytesOf(std::string_view layout, int& count) {
    std::string bytes;
    for (const char kind : layout) {
        if (kind == 's' || kind == 'x') {
            const std::string text = kind + std::to_string(++count);
            bytes += number(text.size(), 4) + text;
        } else if (kind == 'b' || kind == 'c' || kind == 'i' || kind == 'l') {
            ++count;
            bytes += number(kind == 'b' ? 1 : count, kind == 'l' ? 8 : kind == 'i' ? 4 : 1);
        } else if (kind == 'm' || kind == 'v') {
            bytes += bytesOf(kind == 'm' ? "[ss]" : "[s]", count);
        } else if (kind == '0') {
            bytes += number(0, 2);
        } else if (kind == '[') {
            bytes += number(1, 4);
        }
    }
    return bytes;
}

} // namespace

std::string bytesOf(std::string_view layout) {
    int count = 0;
    return bytesOf(layout, count);
}
