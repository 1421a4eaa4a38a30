#include "rtc/src/Common/encoding/OputStreamJson.h"

namespace Common {
namespace {

enum class Slash { Plain, Escaped };

// The other control characters go as they are, which is what peers expect and the decoder accepts.
void appendQuoted(std::string& out, std::string_view text, Slash slash) {
    constexpr std::string_view Special = "\b\t\n\f\r\"\\/";
    constexpr std::string_view Letters = "btnfr\"\\/";
    out += '"';
    for (const char c : beforeNul(text)) {
        const std::size_t found = Special.find(c);
        if (found == std::string_view::npos || (c == '/' && slash == Slash::Plain))
            out += c;
        else
            out += {'\\', Letters[found]};
    }
    out += '"';
}

void appendNode(std::string& out, const TextNode& node);

void appendArray(std::string& out, const std::vector<std::unique_ptr<TextNode>>& elements) {
    out += '[';
    const char* separator = "";
    for (const auto& element : elements) {
        out += std::exchange(separator, ",");
        appendNode(out, *element);
    }
    out += ']';
}

void appendNode(std::string& out, const TextNode& node) {
    if (!node.text.empty()) {
        out += node.text.view();
        return;
    }
    out += '{';
    const char* separator = "";
    for (const auto& [name, members] : node.children) {
        out += std::exchange(separator, ",");
        appendQuoted(out, name.view(), Slash::Plain);
        out += ':';
        if (members.size() > 1 || node.arrayNames.contains(name))
            appendArray(out, members);
        else
            appendNode(out, *members.front());
    }
    out += '}';
}

} // namespace

String OputStreamJson::getText() const {
    std::string text;
    appendNode(text, root());
    return text;
}

String OputStreamJson::quote(const String& value) const {
    std::string quoted;
    appendQuoted(quoted, value.buffer().view(), Slash::Escaped);
    return quoted;
}

} // namespace Common
