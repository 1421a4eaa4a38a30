#pragma once

#include "Common/Containers.h"
#include "Common/StreamType.h"

#include <memory>

namespace Common {

/// A member of an XML or JSON text.
struct TextNode {
    String text;
    std::map<String, std::vector<std::unique_ptr<TextNode>>> children;
    StrSet arrayNames; ///< the children that JSON prints as an array even when there is one

    TextNode& addChild(const String& name);
    /// Null when there is none.
    TextNode* findChild(const String& name, int index) const;
};

/// A tree of members, and the way down to the one that is being read or written.
class TextTree {
public:
    TextTree() = default;
    TextTree(const TextTree&) = delete;
    TextTree& operator=(const TextTree&) = delete;

    const TextNode& root() const { return _root; }
    /// Throws "null pointer" once the root has been left.
    TextNode& current() const;
    /// 0 at the root.
    int depth() const { return static_cast<int>(_path.size()) - 1; }

    void enter(TextNode& child) { _path.push_back(&child); }
    void leave();

private:
    TextNode _root;
    std::vector<TextNode*> _path{&_root};
};

/// The text behind its form byte.
Stream toEncoded(StreamType type, const String& text);

/// What stands before the first NUL, which neither form can carry.
inline std::string_view beforeNul(std::string_view text) {
    return text.substr(0, text.find('\0'));
}

} // namespace Common
