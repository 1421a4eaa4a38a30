#include "rtc/src/Common/encoding/Xml.h"

#include "Common/OputStream.h"

#include <algorithm>
#include <expat.h>

namespace Common {
namespace {

// Printing and destroying a tree recurse.
constexpr int MaxDepth = 256;

void appendEscaped(std::string& out, std::string_view text) {
    constexpr std::string_view Special = "\"&'<>";
    constexpr std::string_view Entities[] = {"&quot;", "&amp;", "&apos;", "&lt;", "&gt;"};
    for (const char c : beforeNul(text)) {
        if (const std::size_t found = Special.find(c); found != std::string_view::npos)
            out += Entities[found];
        else if (static_cast<unsigned char>(c) < ' ' && c != '\t' && c != '\n' && c != '\r')
            out += "\uFFFD"; // XML has no way to write the other control characters
        else
            out += c;
    }
}

class Printer {
public:
    explicit Printer(XmlTexts texts) : _texts(texts) {}

    void children(const TextNode& node, int depth) {
        for (const auto& [name, members] : node.children)
            for (const auto& member : members)
                element(name.view(), *member, depth);
    }

    const std::string& result() const { return _out; }

private:
    void element(std::string_view name, const TextNode& node, int depth) {
        startLine(depth);
        _out.append("<").append(name);
        if (node.text.empty() && node.children.empty()) {
            _out += "/>";
            return;
        }
        _out += '>';
        if (_texts == XmlTexts::Plain)
            appendEscaped(_out, node.text.view());
        else
            _out += node.text.view();
        if (!node.children.empty()) {
            children(node, depth + 1);
            startLine(depth);
        }
        _out.append("</").append(name).append(">");
    }

    void startLine(int depth) { _out.append("\n").append(depth, '\t'); }

    const XmlTexts _texts;
    std::string _out;
};

class Parser {
public:
    explicit Parser(TextTree& tree) : _tree(tree) {}

    bool parse(const BufferRef& text) {
        if (!_expat)
            return false;
        XML_SetUserData(_expat.get(), this);
        XML_SetElementHandler(_expat.get(), onStart, onEnd);
        XML_SetCharacterDataHandler(_expat.get(), onText);
        return XML_Parse(_expat.get(), text.data(), text.size(), XML_TRUE) == XML_STATUS_OK;
    }

private:
    static void onStart(void* self, const char* name, const char** attributes) {
        Parser& parser = *static_cast<Parser*>(self);
        TextNode& node = parser._tree.current().addChild(name);
        parser._tree.enter(node);
        for (; *attributes; attributes += 2)
            node.addChild(attributes[0]).text = attributes[1];
        if (parser._tree.depth() > MaxDepth)
            XML_StopParser(parser._expat.get(), XML_FALSE);
    }

    static void onEnd(void* self, const char*) { static_cast<Parser*>(self)->_tree.leave(); }

    static void onText(void* self, const char* text, int len) {
        static_cast<Parser*>(self)->_tree.current().text.append(text, len);
    }

    TextTree& _tree;
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> _expat{XML_ParserCreate(nullptr),
                                                                              XML_ParserFree};
};

bool isAscii(char c) {
    return static_cast<unsigned char>(c) < 0x80;
}

bool mayStartName(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c == ':' || !isAscii(c);
}

bool mayContinueName(char c) {
    return mayStartName(c) || (c >= '0' && c <= '9') || c == '-' || c == '.';
}

} // namespace

String escapeXml(const String& text) {
    std::string escaped;
    appendEscaped(escaped, text.buffer().view());
    return escaped;
}

String printXmlChildren(const TextNode& node, XmlTexts texts) {
    Printer printer(texts);
    printer.children(node, 0);
    return printer.result();
}

bool parseXml(const String& text, TextTree& tree) {
    return Parser(tree).parse(text.buffer());
}

bool isXmlName(const String& name) {
    const std::string text = name.str();
    if (text.empty() || !mayStartName(text.front()) || !std::all_of(text.begin(), text.end(), mayContinueName))
        return false;
    if (std::all_of(text.begin(), text.end(), isAscii))
        return true;
    // Which of the other characters are letters, the parser knows best.
    TextTree tree;
    return parseXml("<" + text + "/>", tree);
}

} // namespace Common
