#include "rtc/src/xml/XmlElement.h"

#include <algorithm>

namespace rtc {

bool XmlElement::isName(std::string_view name) {
    const auto mayBegin = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; };
    const auto mayFollow = [&](char c) { return mayBegin(c) || (c >= '0' && c <= '9') || c == '-' || c == '.'; };
    return !name.empty() && mayBegin(name.front()) && std::ranges::all_of(name, mayFollow);
}

const XmlElement* XmlElement::child(std::string_view childName, size_t index) const {
    for (const XmlElement& candidate : children) {
        if (candidate.name == childName && index-- == 0)
            return &candidate;
    }
    return nullptr;
}

const std::string* XmlElement::attribute(std::string_view attributeName) const {
    for (const auto& [key, value] : attributes) {
        if (key == attributeName)
            return &value;
    }
    return nullptr;
}

XmlElement& XmlElement::add(std::string childName, std::string childText) {
    return children.emplace_back(XmlElement{std::move(childName), std::move(childText)});
}

XmlElement& XmlElement::obtain(std::string_view childName, size_t index) {
    while (!child(childName, index))
        add(std::string(childName));
    return children[size_t(child(childName, index) - children.data())];
}

} // namespace rtc
