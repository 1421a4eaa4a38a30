#pragma once

#include "rtc/src/Common/encoding/Failures.h"
#include "rtc/src/Common/encoding/OputStreamText.h"
#include "rtc/src/Common/encoding/Xml.h"

namespace Common {

class OputStreamXml final : public OputStreamText {
public:
    OputStreamXml() : OputStreamText(StreamXml) {}

    String getText() const override { return printXmlChildren(root(), XmlTexts::Escaped); }

private:
    void checkName(const String& name) const override {
        if (!isXmlName(name))
            throw Exception("invalid xml name:" + name);
    }
    String quote(const String& value) const override { return escapeXml(value); }
    String quoteBase64(const String& digits) const override { return digits; }
};

} // namespace Common
