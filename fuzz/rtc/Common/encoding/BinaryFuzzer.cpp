#include "Common/Codec.h"
#include "Common/Exception.h"
#include "Common/Log.h"
#include "Common/ObjectId.h"
#include "fuzz/rtc/Common/encoding/Require.h"

using namespace Common;

namespace {

// Whatever decodes must come back the same from its own encoding.
template <class T>
void check(const Stream& input) {
    T value{};
    try {
        decode(*IputStream::create(input), value);
    } catch (const Exception&) {
        return;
    }
    const auto out = OputStream::create(StreamBinary);
    encode(*out, value);
    require(out->getStream().size() <= input.size());
    T again{};
    decode(*IputStream::create(out->getStream()), again);
    require(again == value);
}

void checkAll(const Stream& input) {
    check<EndpointVec>(input);
    check<LogMessageMap>(input);
    check<StrStreamMap>(input);
    check<std::vector<std::map<short, std::vector<bool>>>>(input);
}

// In two pieces; the second is filled up so that it isn't copied.
Stream withSeam(const Stream& input, int pos) {
    const Stream filler(String(std::string(BufferRef::ChainLimit + 1, '\0')));
    Stream rest = input.slice(pos);
    rest.putTail(filler.view().data(), filler.size());
    return input.slice(0, pos) + rest;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size) {
    Stream input(data, static_cast<int>(size));
    input.putHeadByte(StreamBinary);
    checkAll(input);
    checkAll(withSeam(input, size > 0 ? data[size - 1] : 0));
    return 0;
}
