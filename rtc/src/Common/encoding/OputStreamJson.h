#pragma once

#include "rtc/src/Common/encoding/OputStreamText.h"

namespace Common {

/// Writes one JSON object without white space. A name that is written more than once prints as an array.
class OputStreamJson final : public OputStreamText {
public:
    OputStreamJson() : OputStreamText(StreamJson) {}

    String getText() const override;

private:
    String quote(const String& value) const override;
    String quoteBase64(const String& digits) const override { return "\"" + digits + "\""; }
};

} // namespace Common
