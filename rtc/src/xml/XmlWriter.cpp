#include "rtc/src/xml/XmlElement.h"

#include <bit>
#include <cstdint>

namespace rtc {
namespace {

constexpr std::string_view Prologue = "\xEF\xBB\xBF<?xml version=\"1.0\" encoding=\"utf-8\" standalone=\"yes\" ?>\r\n";
constexpr std::string_view Replacement = "\xEF\xBF\xBD";

/// Tabs and line ends are among them because a reader would otherwise normalise them.
const char* referenceFor(char c) {
    switch (c) {
    case '&':
        return "&amp;";
    case '<':
        return "&lt;";
    case '>':
        return "&gt;";
    case '"':
        return "&quot;";
    case '\'':
        return "&apos;";
    case '\t':
        return "&#9;";
    case '\n':
        return "&#10;";
    case '\r':
        return "&#13;";
    default:
        return nullptr;
    }
}

/// The length of the text's first character; 0 when that is no UTF-8, or one that XML forbids.
size_t characterLength(std::string_view text) {
    const auto first = uint8_t(text.front());
    if (first < 0x80)
        return first >= ' ' ? 1 : 0;
    const auto length = size_t(std::countl_one(first));
    if (length < 2 || length > 4 || length > text.size())
        return 0;
    uint32_t code = first & (0x7Fu >> length);
    for (const char next : text.substr(1, length - 1)) {
        if ((next & 0xC0) != 0x80)
            return 0;
        code = code << 6 | (next & 0x3F);
    }
    constexpr uint32_t LowestOfLength[] = {0, 0, 0x80, 0x800, 0x10000};
    const bool isForbidden = (code >= 0xD800 && code <= 0xDFFF) || code == 0xFFFE || code == 0xFFFF || code > 0x10FFFF;
    return code < LowestOfLength[length] || isForbidden ? 0 : length;
}

std::string escaped(std::string_view text) {
    std::string out;
    while (!text.empty()) {
        const size_t length = characterLength(text);
        if (const char* reference = referenceFor(text.front()))
            out += reference;
        else
            out += length ? text.substr(0, length) : Replacement;
        text.remove_prefix(length ? length : 1);
    }
    return out;
}

void write(std::string& out, const XmlElement& element, size_t level, size_t crLfLevels) {
    const std::string indent(2 * level, ' ');
    const std::string lineEnd = level < crLfLevels ? "\r\n" : "\n";
    out += indent + "<" + element.name;
    for (const auto& [name, value] : element.attributes)
        out += " " + name + "=\"" + escaped(value) + "\"";

    if (!element.children.empty()) {
        out += ">" + lineEnd;
        for (const XmlElement& child : element.children)
            write(out, child, level + 1, crLfLevels);
        out += indent + "</" + element.name + ">";
    } else if (!element.text.empty()) {
        out += ">" + escaped(element.text) + "</" + element.name + ">";
    } else {
        out += "/>";
    }
    out += lineEnd;
}

} // namespace

std::string XmlElement::print(size_t crLfLevels) const {
    std::string out(Prologue);
    write(out, *this, 0, crLfLevels);
    return out;
}

} // namespace rtc
