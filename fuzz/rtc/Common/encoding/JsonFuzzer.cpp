#include "fuzz/rtc/Common/encoding/TextForm.h"

using namespace Common;

extern "C" int LLVMFuzzerTestOneInput(const char* data, std::size_t size) {
    const String text(data, static_cast<int>(size));
    if (const auto in = readDocument(StreamJson, text))
        in->getStream();
    readDocument(StreamJson, "{\"r\":" + text + "}");
    checkAsName(StreamJson, text);
    return 0;
}
