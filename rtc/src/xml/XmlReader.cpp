#include "rtc/src/xml/XmlElement.h"

#include <climits>
#include <expat.h>
#include <memory>

namespace rtc {
namespace {

class Reader {
public:
    std::optional<XmlElement> read(std::string_view document) {
        if (!_parser || document.size() > INT_MAX)
            return std::nullopt;
        XML_SetUserData(_parser.get(), this);
        XML_SetElementHandler(
            _parser.get(),
            [](void* self, const char* name, const char** attributes) { of(self).open(name, attributes); },
            [](void* self, const char*) { of(self).close(); });
        XML_SetCharacterDataHandler(_parser.get(), [](void* self, const char* text, int size) {
            of(self).append({text, size_t(size)});
        });
        // Without a document type there are no entities that could expand.
        XML_SetStartDoctypeDeclHandler(
            _parser.get(), [](void* self, const char*, const char*, const char*, int) { of(self).refuse(); });
        if (XML_Parse(_parser.get(), document.data(), int(document.size()), XML_TRUE) != XML_STATUS_OK)
            return std::nullopt;
        return std::move(_root);
    }

private:
    static Reader& of(void* self) { return *static_cast<Reader*>(self); }

    void open(const char* name, const char** attributes) {
        XmlElement& element = _open.emplace_back(XmlElement{name});
        for (; *attributes; attributes += 2)
            element.attributes.emplace_back(attributes[0], attributes[1]);
        if (_open.size() > XmlElement::MaxDepth)
            refuse();
    }

    void append(std::string_view text) { _open.back().text += text; }

    void close() {
        XmlElement element = std::move(_open.back());
        _open.pop_back();
        if (!element.children.empty())
            element.text.clear();
        if (_open.empty())
            _root = std::move(element);
        else
            _open.back().children.push_back(std::move(element));
    }

    void refuse() { XML_StopParser(_parser.get(), XML_FALSE); }

    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> _parser{XML_ParserCreate(nullptr),
                                                                               XML_ParserFree};
    std::vector<XmlElement> _open;
    std::optional<XmlElement> _root;
};

} // namespace

std::optional<XmlElement> XmlElement::parse(std::string_view document) {
    return Reader().read(document);
}

} // namespace rtc
