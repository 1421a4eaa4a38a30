#include "rtc/src/Common/encoding/OputStreamText.h"

#include "Common/Util.h"

namespace Common {

void OputStreamText::writeData(const String& name, const Stream& value) {
    writeLiteral(name, value.empty() ? String() : quoteBase64(encodeBase64(value)));
}

void OputStreamText::writeNested(const String& name, const Stream& value) {
    unsigned char form = 0;
    if (value.getByte(0, form) && form == _type)
        writeLiteral(name, value.toString().substr(1));
    else
        writeData(name, value);
}

TextNode& OputStreamText::addMember(const String& name) {
    TextNode& parent = _tree.current();
    checkName(name);
    return parent.addChild(name);
}

} // namespace Common
