#pragma once

#include "rtc/src/Common/encoding/TextTree.h"

// Between XML text and a tree of members.
namespace Common {

/// How a tree holds its texts: an encoder's are escaped already, a parser's are not.
enum class XmlTexts { Escaped, Plain };

String escapeXml(const String& text);

/// Each child on a line of its own, behind a line feed; deeper ones are indented by tabs.
String printXmlChildren(const TextNode& node, XmlTexts texts);

/// Adds the text's one top element to the current node; attributes become members. False when the text is malformed or
/// nested too deeply.
bool parseXml(const String& text, TextTree& tree);

} // namespace Common
