#include "Common/Codec.h"

#include "Common/Log.h"
#include "Common/ObjectId.h"
#include "tests/rtc/Common/base/Chained.h"
#include "tests/rtc/Common/encoding/Failure.h"

#include <climits>
#include <gtest/gtest.h>

namespace Common {
namespace {

template <class... T>
Stream encoded(const T&... values) {
    const auto out = OputStream::create(StreamBinary);
    encode(*out, std::tie(values...));
    return out->getStream();
}

template <class T>
void expectForm(const T& value, const std::string& hex) {
    EXPECT_EQ(testing::PrintToString(encoded(value)), "00 " + hex);
    T decoded{};
    decode(*IputStream::create(encoded(value)), decoded);
    EXPECT_EQ(decoded, value);
}

TEST(Binary, ALongValueGoesThroughNestedEncodingsWithoutACopy) {
    const String text = std::string(Long, 'x');
    const Stream message = encoded(1, encoded(text, 2), 3);
    Stream inner;
    String decoded;
    int first = 0, second = 0, third = 0;
    decode(*IputStream::create(message), std::tie(first, inner, third));
    decode(*IputStream::create(inner), std::tie(decoded, second));
    EXPECT_EQ(std::tie(first, second, third), std::tuple(1, 2, 3));
    EXPECT_EQ(placesOf(decoded), placesOf(text));
    EXPECT_TRUE(isStillChained(message));
}

TEST(Binary, ValuesMayLieAcrossPieces) {
    const auto values = std::tuple(String(std::string(Long, 'x')), 0x0102030405060708LL, String("short"),
                                   String(std::string(Long, 'y')));
    const std::string bytes(encoded(values).view());
    for (int seam = Long; seam < Long + 26; ++seam) {
        const Stream message = chained({bytes.substr(0, seam), bytes.substr(seam)});
        std::remove_const_t<decltype(values)> decoded;
        std::apply([&](auto&... value) { decode(*IputStream::create(message), std::tie(value...)); }, decoded);
        EXPECT_EQ(decoded, values);
        EXPECT_TRUE(isStillChained(message));
    }
}

TEST(Binary, Scalars) {
    enum class Wide { Value = 3 };
    enum class Narrow : short { Value = -2 };
    expectForm(true, "01");
    expectForm<unsigned char>(200, "C8");
    expectForm<short>(-1, "FF FF");
    expectForm(258, "00 00 01 02");
    expectForm(0x80000001U, "80 00 00 01");
    expectForm<std::int64_t>(-2, "FF FF FF FF FF FF FF FE");
    expectForm(1.0F, "3F 80 00 00");
    expectForm(1.0, "3F F0 00 00 00 00 00 00");
    expectForm(String(), "00 00 00 00");
    expectForm(String("a\0c", 3), "00 00 00 03 61 00 63");
    expectForm(Stream("abc", 3), "00 00 00 03 61 62 63");
    expectForm(Wide::Value, "00 00 00 03");
    expectForm(Narrow::Value, "FF FE");
}

TEST(Binary, ContainersAndRecords) {
    expectForm(StrVec(), "00 00 00 00");
    expectForm(std::vector<std::set<short>>{{2, 1}, {}}, "00 00 00 02 00 00 00 02 00 01 00 02 00 00 00 00");
    expectForm(StrBoolMap{{"aa", true}, {"b", false}}, "00 00 00 02 00 00 00 01 62 00 00 00 00 02 61 61 01");
    expectForm(LogMessageMap{{5, {1, "m", "t"}}},
               "00 00 00 01 00 00 00 00 00 00 00 05 00 00 00 01 00 00 00 01 6D 00 00 00 01 74");
    expectForm(Endpoint{"udp", "h", 80, -1, {{"pt", "1"}}}, "00 00 00 03 75 64 70 00 00 00 01 68 00 00 00 50 "
                                                            "FF FF FF FF 00 00 00 01 00 00 00 02 70 74 00 00 00 01 31");
    expectForm(ObjectId("a@b"), "00 00 00 03 61 40 62");
}

TEST(Binary, TheFirstOfARepeatedKeyStaysAndTheStreamStaysInStep) {
    const auto in = IputStream::create(encoded(2, String("k"), 1, String("k"), 2, -1, static_cast<unsigned char>(2)));
    StrIntMap map{{"old", 0}};
    StrVec negative{"old"};
    bool last = false;
    decode(*in, std::tie(map, negative, last));
    EXPECT_EQ(map, (StrIntMap{{"k", 1}}));
    EXPECT_TRUE(negative.empty());
    EXPECT_TRUE(last);
}

TEST(Binary, ACountSizesNothing) {
    StrVec texts;
    EXPECT_EQ(failureOf([&] { decode(*IputStream::create(encoded(INT_MAX, String("one"))), texts); }),
              "read stream failed");
    EXPECT_EQ(texts, StrVec{"one"});
}

TEST(Binary, AFailedReadLeavesItsValue) {
    for (const Stream& data : {encoded(), encoded(short(1), true), encoded(-1), encoded(2, true), encoded(INT_MAX)}) {
        String value = "old";
        EXPECT_EQ(failureOf([&] { IputStream::create(data)->read(value); }), "read stream failed") << data;
        EXPECT_EQ(value, "old");
    }
}

TEST(Binary, LongValuesAreReadWithoutACopy) {
    Stream data = encoded(String(std::string(4096, 'x')));
    data.linearize(); // as it comes from the network
    const auto in = IputStream::create(data);
    Stream value;
    in->read(value);
    EXPECT_EQ(value.bytes().data(), data.bytes().data() + 5);
    EXPECT_EQ(in->getStream(), data);
}

TEST(Forms, RefuseWhatTheyCannotRead) {
    const std::pair<String, const char*> cases[] = {
        {"", "stream is empty"},
        {"\3", "invalid stream type"},
        {"\xFF", "invalid stream type"},
        {"\1", "empty xml sream"},
        {"\1<a>", "invalid xml stream"},
        {"\1<a/><b/>", "invalid xml stream"},
        {"\2", "empty json stream"},
        {"\2{\"a\":1", "invalid json stream"},
        {"\2{\"a\":{}", "invalid json stream"},
        {"\2null", "invalid json stream"},
        {"\2" + std::string(40, '[') + std::string(40, ']'), "invalid json stream"},
    };
    for (const auto& entry : cases)
        EXPECT_EQ(failureOf([&] { IputStream::create(Stream(entry.first)); }), entry.second) << entry.first;
    EXPECT_EQ(failureOf([] { IputStream::create(StreamXml, ""); }), "empty xml stream");
    EXPECT_EQ(failureOf([] { IputStream::create(StreamBinary, "x"); }), "invalid stream type");
    EXPECT_EQ(failureOf([] { OputStream::create(3); }), "invalid stream type");
}

TEST(Forms, RefuseEachOthersOperations) {
    int value = 0;
    EXPECT_EQ(failureOf([] { OputStream::create(StreamBinary)->write("name", 1); }), "not support");
    EXPECT_EQ(failureOf([] { OputStream::create(StreamXml)->write(""); }), "not support");
    EXPECT_EQ(failureOf([&] { IputStream::create(encoded(1))->read("name", value); }), "not support");
    EXPECT_EQ(failureOf([&] { IputStream::create(StreamJson, "1")->read(value); }), "not support");
}

} // namespace
} // namespace Common
