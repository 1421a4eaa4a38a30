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

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size) {
    Stream input(data, static_cast<int>(size));
    input.putHeadByte(StreamBinary);
    check<EndpointVec>(input);
    check<LogMessageMap>(input);
    check<StrStreamMap>(input);
    check<std::vector<std::map<short, std::vector<bool>>>>(input);
    return 0;
}
