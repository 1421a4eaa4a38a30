#include "rtc/src/client/base/JsonReader.h"

#include <algorithm>
#include <optional>

namespace vyx {
namespace {

using Kind = JsonValue::Kind;

struct Token {
    Kind kind = Kind::Empty;
    /// Of a scalar.
    std::string_view characters;
    /// The elements of an array, the keys of an object, or the values of a key.
    size_t size = 0;
    std::optional<size_t> parent;
};

/// Cuts a text into a flat list of tokens, in which the children follow their parent.
class Tokeniser {
public:
    explicit Tokeniser(std::string_view text) : _rest(text) {}

    /// None when the text is invalid or incomplete.
    std::vector<Token> run() {
        while (!_rest.empty())
            if (!step())
                return {};
        return _open.empty() ? std::move(_tokens) : std::vector<Token>();
    }

private:
    bool step() {
        const char c = _rest.front();
        if (std::string_view("{}[]\":, \t\r\n").find(c) == std::string_view::npos)
            return readPrimitive();
        _rest.remove_prefix(1);
        switch (c) {
        case '{':
            return open(Kind::Object);
        case '[':
            return open(Kind::Array);
        case '}':
            return close(Kind::Object);
        case ']':
            return close(Kind::Array);
        case '"':
            return readText();
        case ':':
            if (!_tokens.empty())
                _parent = _tokens.size() - 1;
            return true;
        case ',':
            if (_parent && _tokens[*_parent].kind != Kind::Array && _tokens[*_parent].kind != Kind::Object)
                _parent = _tokens[*_parent].parent;
            return true;
        default:
            return true;
        }
    }

    void add(Kind kind, std::string_view characters = {}) {
        if (_parent)
            ++_tokens[*_parent].size;
        _tokens.push_back({kind, characters, 0, _parent});
    }

    bool open(Kind kind) {
        add(kind);
        _parent = _tokens.size() - 1;
        _open.push_back(*_parent);
        return _open.size() <= JsonValue::MaxDepth;
    }

    bool close(Kind kind) {
        if (_open.empty() || _tokens[_open.back()].kind != kind)
            return false;
        _parent = _tokens[_open.back()].parent;
        _open.pop_back();
        return true;
    }

    bool readText() {
        size_t length = 0;
        while (length < _rest.size() && _rest[length] != '"') {
            const size_t next = _rest[length] == '\\' ? escapeSequenceLength(_rest.substr(length)) : 1;
            if (next == 0)
                return false;
            length += next;
        }
        if (length == _rest.size())
            return false;
        add(Kind::Text, _rest.substr(0, length));
        _rest.remove_prefix(length + 1);
        return true;
    }

    bool readPrimitive() {
        const std::string_view word = _rest.substr(0, _rest.find_first_of("\t\n\r ,:]}"));
        add(Kind::Primitive, word);
        _rest.remove_prefix(word.size());
        return std::all_of(word.begin(), word.end(), [](unsigned char c) { return c >= ' ' && c < 0x7F; });
    }

    std::string_view _rest;
    std::vector<Token> _tokens;
    /// The container or key to which the next token belongs.
    std::optional<size_t> _parent;
    std::vector<size_t> _open;
};

/// Turns tokens into values, from front to back.
class Builder {
public:
    explicit Builder(const std::vector<Token>& tokens) : _tokens(tokens) {}

    JsonValue value(int depth = 0) {
        // Stray colons can nest containers that the brackets don't.
        if (atEnd() || depth > JsonValue::MaxDepth)
            return {};
        const Token& token = _tokens[_next++];
        if (token.kind == Kind::Array)
            return array(token.size, depth + 1);
        if (token.kind == Kind::Object)
            return object(token.size, depth + 1);
        return token.kind == Kind::Text ? JsonValue::text(token.characters) : JsonValue::primitive(token.characters);
    }

    JsonValue array(size_t size, int depth) {
        JsonValue result = JsonValue::array();
        for (size_t i = 0; i < size && !atEnd() && depth <= JsonValue::MaxDepth; ++i)
            result.append(value(depth));
        return result;
    }

    JsonValue object(size_t size, int depth) {
        JsonValue result = JsonValue::object();
        for (size_t i = 0; i < size && !atEnd() && depth <= JsonValue::MaxDepth; ++i) {
            const std::string_view key = _tokens[_next++].characters;
            result.member(key) = value(depth);
        }
        return result;
    }

private:
    bool atEnd() const { return _next == _tokens.size(); }

    const std::vector<Token>& _tokens;
    size_t _next = 0;
};

} // namespace

size_t escapeSequenceLength(std::string_view text) {
    if (text.size() < 2 || text[0] != '\\')
        return 0;
    if (text[1] != 'u')
        return std::string_view("\"/\\bfnrt").find(text[1]) == std::string_view::npos ? 0 : 2;
    const std::string_view digits = text.substr(2, 4);
    return digits.size() == 4 && digits.find_first_not_of("0123456789abcdefABCDEF") == digits.npos ? 6 : 0;
}

JsonValue readJson(std::string_view text) {
    text = text.substr(0, text.find('\0'));
    const std::vector<Token> tokens = Tokeniser(text).run();
    if (tokens.empty())
        return {};
    Builder builder(tokens);
    if (tokens.size() == 1 || tokens.front().kind == Kind::Object || tokens.front().size > 1)
        return builder.value();
    // A list without braces or brackets.
    return text.find(':') < text.find(',') ? builder.object(tokens.size(), 0) : builder.array(tokens.size(), 0);
}

} // namespace vyx
