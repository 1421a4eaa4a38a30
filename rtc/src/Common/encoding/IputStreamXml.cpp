#include "rtc/src/Common/encoding/IputStreamXml.h"

#include "Common/Exception.h"
#include "Common/Util.h"
#include "rtc/src/Common/encoding/Xml.h"

namespace Common {
namespace {

Stream encodeChildren(const TextNode& node) {
    return toEncoded(StreamXml, printXmlChildren(node, XmlTexts::Plain));
}

template <class T, class Convert>
bool convertText(const TextNode* member, T& value, Convert convert) {
    if (member)
        value = convert(member->text);
    return member != nullptr;
}

} // namespace

IputStreamXml::IputStreamXml(const String& text) {
    if (text.empty())
        throw Exception("empty xml stream");
    if (!parseXml(text, _tree))
        throw Exception("invalid xml stream");
}

Stream IputStreamXml::getStream() const {
    return encodeChildren(_tree.root());
}

void IputStreamXml::getNames(StrSet& names) const {
    for (const auto& [name, members] : _tree.current().children)
        names.insert(name);
}

int IputStreamXml::getCount(const String& name) const {
    const auto& children = _tree.current().children;
    const auto found = children.find(name);
    return found == children.end() ? 0 : static_cast<int>(found->second.size());
}

bool IputStreamXml::readStart(const String& name, int index) {
    TextNode* member = find(name, index);
    if (member)
        _tree.enter(*member);
    return member != nullptr;
}

bool IputStreamXml::read(const String& name, bool& value, int index) {
    return convertText(find(name, index), value, [](const String& text) { return text == "true" || text == "1"; });
}

bool IputStreamXml::read(const String& name, int& value, int index) {
    return convertText(find(name, index), value, [](const String& text) { return text.toInt(0); });
}

bool IputStreamXml::read(const String& name, long long& value, int index) {
    return convertText(find(name, index), value, [](const String& text) { return text.toLong(0); });
}

bool IputStreamXml::read(const String& name, double& value, int index) {
    return convertText(find(name, index), value, [](const String& text) { return text.toDouble(0); });
}

bool IputStreamXml::read(const String& name, String& value, int index) {
    return convertText(find(name, index), value, std::identity());
}

bool IputStreamXml::read(const String& name, Stream& value, int index) {
    const TextNode* member = find(name, index);
    if (!member || member->children.empty())
        return readData(name, value, index);
    value = encodeChildren(*member);
    return true;
}

bool IputStreamXml::readData(const String& name, Stream& value, int index) {
    const TextNode* member = find(name, index);
    return member && member->children.empty() && decodeBase64(member->text, value);
}

} // namespace Common
