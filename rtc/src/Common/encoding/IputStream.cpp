#include "Common/IputStream.h"

#include "rtc/src/Common/encoding/Failures.h"
#include "rtc/src/Common/encoding/IputStreamData.h"
#include "rtc/src/Common/encoding/IputStreamJson.h"
#include "rtc/src/Common/encoding/IputStreamXml.h"

namespace Common {

Handle<IputStream> IputStream::create(const Stream& encoded) {
    BufferRef bytes = encoded.buffer();
    if (bytes.size() == 0)
        throw Exception("stream is empty");
    const int type = bytes.at(0);
    if (type == StreamBinary)
        return makeHandle<IputStreamData>(std::move(bytes));

    bytes.cutHead(1);
    if (type == StreamXml && bytes.size() == 0)
        throw Exception("empty xml sream");
    return create(type, String(std::move(bytes)));
}

Handle<IputStream> IputStream::create(int type, const String& text) {
    switch (type) {
    case StreamXml:
        return makeHandle<IputStreamXml>(text);
    case StreamJson:
        return makeHandle<IputStreamJson>(text);
    default:
        throwInvalidType();
    }
}

// Each form overrides its own operations, and refuses the rest.

const char* IputStream::take(int) {
    throwNotSupported();
}

BufferRef IputStream::takeBuffer(int, int) {
    throwNotSupported();
}

void IputStream::getNames(StrSet&) const {
    throwNotSupported();
}

int IputStream::getCount(const String&) const {
    throwNotSupported();
}

bool IputStream::readStart(const String&, int) {
    throwNotSupported();
}

void IputStream::readEnd() {
    throwNotSupported();
}

bool IputStream::read(const String&, bool&, int) {
    throwNotSupported();
}

bool IputStream::read(const String&, int&, int) {
    throwNotSupported();
}

bool IputStream::read(const String&, long long&, int) {
    throwNotSupported();
}

bool IputStream::read(const String&, double&, int) {
    throwNotSupported();
}

bool IputStream::read(const String&, String&, int) {
    throwNotSupported();
}

bool IputStream::read(const String&, Stream&, int) {
    throwNotSupported();
}

bool IputStream::readData(const String&, Stream&, int) {
    throwNotSupported();
}

} // namespace Common
