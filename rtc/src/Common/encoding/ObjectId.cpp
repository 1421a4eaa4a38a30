#include "Common/ObjectId.h"

#include "rtc/src/Common/encoding/WhiteSpace.h"

#include <algorithm>
#include <optional>

namespace Common {
namespace {

struct Token {
    std::string_view text;
    std::optional<char> separator; ///< none at the end of the text
};

// The place of the first separator outside brackets, else the size.
std::size_t findSeparator(std::string_view text) {
    constexpr std::string_view Opening = "<[{";
    constexpr std::string_view Closing = ">]}";
    std::string awaited;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (const std::size_t kind = Opening.find(c); kind != std::string_view::npos)
            awaited += Closing[kind];
        else if (awaited.empty() && (c == '/' || c == ':' || c == '@'))
            return i;
        else if (!awaited.empty() && c == '\\')
            ++i;
        else if (awaited.ends_with(c))
            awaited.pop_back();
    }
    return text.size();
}

Token takeToken(std::string_view& rest) {
    skipWhiteSpace(rest);
    const std::size_t end = findSeparator(rest);
    Token token{rest.substr(0, end), end < rest.size() ? std::optional(rest[end]) : std::nullopt};
    rest.remove_prefix(std::min(end + 1, rest.size()));
    while (!token.text.empty() && isWhiteSpace(token.text.back()))
        token.text.remove_suffix(1);
    return token;
}

bool decodeAdapter(std::string_view rest, ObjectId& id) {
    const Token token = takeToken(rest);
    if (token.separator)
        return false;
    const std::size_t dollar = token.text.find('$');
    id.adapter = token.text.substr(0, dollar);
    if (dollar != std::string_view::npos)
        id.suffix = token.text.substr(dollar + 1);
    return true;
}

} // namespace

ObjectId::ObjectId(const String& text) {
    decodeObjectId(text, *this);
}

bool decodeObjectId(const String& text, ObjectId& id) {
    const BufferRef bytes = text.buffer();
    std::string_view rest = bytes.view();
    id = {};

    Token token = takeToken(rest);
    for (; !token.text.empty() && token.separator == '/'; token = takeToken(rest))
        id.categories.emplace_back(token.text);
    if (token.text.empty())
        return false;

    id.identity = token.text;
    if (token.separator == '@')
        return decodeAdapter(rest, id);
    return !token.separator || decodeEndpointVec(rest, id.endpoints);
}

String encodeObjectId(const ObjectId& id, const String& selector) {
    String text = encodeObjectIdPath(id);
    if (id.adapter.empty() && !id.endpoints.empty())
        return text + ":" + encodeEndpointVec(id.endpoints, selector);
    if (!id.adapter.empty() || !id.suffix.empty())
        text += "@" + id.adapter;
    if (!id.suffix.empty())
        text += "$" + id.suffix;
    return text;
}

String encodeObjectIdPath(const ObjectId& id) {
    if (id.categories.empty())
        return id.identity;
    String path;
    for (const String& category : id.categories)
        (path += category) += "/";
    return path += id.identity;
}

} // namespace Common
