#include "Common/OputStream.h"

#include "rtc/src/Common/encoding/Failures.h"
#include "rtc/src/Common/encoding/OputStreamData.h"
#include "rtc/src/Common/encoding/OputStreamJson.h"
#include "rtc/src/Common/encoding/OputStreamXml.h"

#include <algorithm>

namespace Common {

Handle<OputStream> OputStream::create(int type) {
    switch (type) {
    case StreamBinary:
        return makeHandle<OputStreamData>();
    case StreamXml:
        return makeHandle<OputStreamXml>();
    case StreamJson:
        return makeHandle<OputStreamJson>();
    default:
        throwInvalidType();
    }
}

void OputStream::writeCounted(std::string_view bytes) {
    const int count = static_cast<int>(bytes.size());
    write(count);
    if (count > 0)
        std::copy(bytes.begin(), bytes.end(), extend(count));
}

// Each form overrides its own operations, and refuses the rest.

char* OputStream::extend(int) {
    throwNotSupported();
}

String OputStream::getText() const {
    throwNotSupported();
}

void OputStream::markArray(const String&) {
    throwNotSupported();
}

void OputStream::writeStart(const String&) {
    throwNotSupported();
}

void OputStream::writeEnd() {
    throwNotSupported();
}

void OputStream::writeLiteral(const String&, const String&) {
    throwNotSupported();
}

void OputStream::writeText(const String&, const String&) {
    throwNotSupported();
}

void OputStream::writeNested(const String&, const Stream&) {
    throwNotSupported();
}

void OputStream::writeData(const String&, const Stream&) {
    throwNotSupported();
}

} // namespace Common
