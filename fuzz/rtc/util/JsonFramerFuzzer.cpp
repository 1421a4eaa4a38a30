#include "rtc/src/util/JsonFramer.h"

#include <cstdint>
#include <cstdlib>

// However the stream is split, the same objects come out; and after any rubbish the second good object gets through.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string good = R"({"type":"say","content":{"text":"}\"{"}})";
    const std::string stream =
        std::string(reinterpret_cast<const char*>(data), size) + "\r\n" + good + "\r\n" + good + "\r\n";

    rtc::JsonFramer whole;
    const std::vector<std::string> objects = whole.feed(stream);

    rtc::JsonFramer inPieces;
    std::vector<std::string> same;
    const size_t pieceSize = size % 7 + 1;
    for (size_t start = 0; start < stream.size(); start += pieceSize) {
        for (std::string& object : inPieces.feed(std::string_view(stream).substr(start, pieceSize)))
            same.push_back(std::move(object));
    }
    if (same != objects || (!whole.hasOverflowed() && (objects.empty() || objects.back() != good)))
        std::abort();
    return 0;
}
