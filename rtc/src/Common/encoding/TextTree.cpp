#include "rtc/src/Common/encoding/TextTree.h"

#include "Common/Log.h"

namespace Common {

TextNode& TextNode::addChild(const String& name) {
    return *children[name].emplace_back(std::make_unique<TextNode>());
}

TextNode* TextNode::findChild(const String& name, int index) const {
    const auto found = children.find(name);
    if (found == children.end() || index < 0 || index >= std::ssize(found->second))
        return nullptr;
    return found->second[index].get();
}

TextNode& TextTree::current() const {
    if (_path.empty()) {
        assertPrint("_cur");
        throwNullPointer();
    }
    return *_path.back();
}

void TextTree::leave() {
    current();
    _path.pop_back();
}

Stream toEncoded(StreamType type, const String& text) {
    Stream encoded(text);
    encoded.putHeadByte(type);
    return encoded;
}

} // namespace Common
