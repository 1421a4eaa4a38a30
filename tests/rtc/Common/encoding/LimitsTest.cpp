#include "Common/Endpoint.h"
#include "Common/Exception.h"
#include "Common/IputStream.h"
#include "Common/OputStream.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace Common;

namespace {

TEST(Limits, APortOutOfRangeIsRefused) {
    Endpoint endpoint;
    EXPECT_TRUE(decodeEndpoint("tcp -h a -p 80", endpoint));
    EXPECT_FALSE(decodeEndpoint("tcp -h a -p 4294967376", endpoint));
}

TEST(Limits, TheTextFormsWriteNothingThatTheirReadersRefuse) {
    for (const StreamType form : {StreamXml, StreamJson}) {
        const Handle<OputStream> out = OputStream::create(form);
        EXPECT_THROW(out->write("number", std::nan("")), Exception);
        out->write("text", String("a\001b"));
        String text;
        EXPECT_TRUE(IputStream::create(out->getStream())->read("text", text, 0));
        EXPECT_EQ(text, form == StreamXml ? "a\uFFFDb" : "a\001b");
    }
}

TEST(Limits, LentBytesOutliveALaterLoanOfTheTextAndAChange) {
    const String whole(std::string(5000, 'x'));
    String part = whole.substr(0, 4000);
    int length = 0;
    const char* bytes = part.getData(length);
    EXPECT_EQ(bytes, part.c_str());
    part.clear();
    EXPECT_EQ(std::string(bytes, length), std::string(4000, 'x'));
}

} // namespace
