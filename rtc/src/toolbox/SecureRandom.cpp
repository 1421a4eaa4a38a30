#include "rtc/src/toolbox/SecureRandom.h"

std::string rtc::secureRandomText(size_t length, std::string_view alphabet) {
    std::string text(length, '\0');
    // With 64 bits for each character, the remainder's bias is far too small to be observed.
    for (char& character : text)
        character = alphabet[secureRandom<uint64_t>() % alphabet.size()];
    return text;
}
