#include "tests/rtc/Channel/link/Messages.h"

#include <string>

namespace support {

Common::Stream patterned(int number, int size) {
    Common::Stream message;
    char* bytes = message.getTailBuf(size);
    unsigned state = number;
    for (int i = 0; i < size; ++i) {
        state = state * 1103515245 + 12345;
        bytes[i] = static_cast<char>(state >> 16);
    }
    return message;
}

Common::Stream hex(std::string_view digits) {
    std::string text(digits);
    std::erase(text, ' ');
    Common::Stream bytes;
    for (size_t at = 0; at < text.size(); at += 2)
        bytes.putTailByte(static_cast<unsigned char>(std::stoi(text.substr(at, 2), nullptr, 16)));
    return bytes;
}

} // namespace support
