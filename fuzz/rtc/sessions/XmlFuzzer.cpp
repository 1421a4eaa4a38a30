#include "rtc/src/xml/XmlElement.h"

#include <cstdint>
#include <cstdlib>

using rtc::XmlElement;

// Whatever was read is read back the same from its own print, and no text makes a document unreadable.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string text(reinterpret_cast<const char*>(data), size);
    if (const auto root = XmlElement::parse(text); root && XmlElement::parse(root->print(2)) != root)
        std::abort();
    if (!XmlElement::parse(XmlElement{"e", text, {{"a", text}}}.print()))
        std::abort();
    return 0;
}
