#include "fuzz/rtc/Common/encoding/TextForm.h"

using namespace Common;

extern "C" int LLVMFuzzerTestOneInput(const char* data, std::size_t size) {
    const String text(data, static_cast<int>(size));
    readDocument(StreamXml, text);
    if (isXmlName(text))
        checkAsName(StreamXml, text);

    // Inside an element, most inputs get past the first character. Printed again, they must still be XML.
    if (const auto in = readDocument(StreamXml, "<r>" + text + "</r>"))
        IputStream::create(in->getStream());
    return 0;
}
