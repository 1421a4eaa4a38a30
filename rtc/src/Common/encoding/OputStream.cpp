#include "Common/OputStream.h"

#include "Common/Exception.h"
#include "rtc/src/Common/encoding/Failures.h"
#include "rtc/src/Common/encoding/OputStreamData.h"
#include "rtc/src/Common/encoding/OputStreamJson.h"
#include "rtc/src/Common/encoding/OputStreamXml.h"

#include <cmath>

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

// Each form overrides its own operations, and refuses the rest.

char* OputStream::extend(int) {
    throwNotSupported();
}

void OputStream::append(const BufferRef&) {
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

void OputStream::write(const String& name, double value) {
    if (!std::isfinite(value))
        throw Exception("invalid number:" + name);
    writeLiteral(name, String(value));
}

} // namespace Common
