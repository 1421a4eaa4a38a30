#include "Common/Codec.h"

#include "tests/rtc/Common/encoding/Failure.h"

#include <gtest/gtest.h>
#include <optional>

namespace Common {
namespace {

template <class T>
std::optional<T> valueOf(const Handle<IputStream>& in, const String& name, int index = 0) {
    T value{};
    return in->read(name, value, index) ? std::optional(value) : std::nullopt;
}

// XML takes one top element only, so everything goes inside the member "r".
class TextForms : public testing::TestWithParam<StreamType> {
protected:
    TextForms() { out->writeStart("r"); }

    Handle<IputStream> readBack() {
        const auto in = IputStream::create(out->getStream());
        EXPECT_EQ(in->getType(), GetParam());
        EXPECT_TRUE(in->readStart("r"));
        return in;
    }

    const Handle<OputStream> out = OputStream::create(GetParam());
};

INSTANTIATE_TEST_SUITE_P(, TextForms, testing::Values(StreamXml, StreamJson));

TEST_P(TextForms, CarryEveryType) {
    const String text = "<a href=\"x\">&'\\/\t\xC3\xA9";
    out->write("bool", true);
    out->write("byte", static_cast<unsigned char>(200));
    out->write("short", short(-3));
    out->write("long", 1LL << 40);
    out->write("float", 0.25F);
    out->write("text", text + String("\0cut", 4));
    out->write("binary", Stream("\0\xFF\xFF", 3));

    const auto in = readBack();
    EXPECT_EQ(valueOf<bool>(in, "bool"), true);
    EXPECT_EQ(valueOf<unsigned char>(in, "byte"), 200);
    EXPECT_EQ(valueOf<short>(in, "short"), -3);
    EXPECT_EQ(valueOf<long long>(in, "long"), 1LL << 40);
    EXPECT_EQ(valueOf<float>(in, "float"), 0.25F);
    EXPECT_EQ(valueOf<String>(in, "text"), text);
    EXPECT_EQ(valueOf<Stream>(in, "binary"), Stream("\0\xFF\xFF", 3));
}

TEST_P(TextForms, CountTheMembersOfOneName) {
    out->write("v", 1);
    out->write("v", 2);
    out->write("one", 3);
    const auto in = readBack();
    EXPECT_EQ(std::tuple(in->getCount("v"), in->getCount("one"), in->getCount("none")), std::tuple(2, 1, 0));
    EXPECT_EQ(valueOf<int>(in, "v", 1), 2);
    for (const auto& [name, index] : {std::pair{"v", 2}, {"v", -1}, {"one", 1}, {"none", 0}})
        EXPECT_EQ(valueOf<int>(in, name, index), std::nullopt) << name << index;
}

TEST_P(TextForms, NestAStreamOfTheirOwnForm) {
    const auto inner = OputStream::create(GetParam());
    inner->write("s", "<x>&");
    out->write("nested", inner->getStream());
    out->writeData("opaque", inner->getStream());

    const auto in = readBack();
    EXPECT_EQ(valueOf<String>(IputStream::create(valueOf<Stream>(in, "nested").value()), "s"), "<x>&");
    EXPECT_EQ(valueOf<Stream>(in, "opaque"), inner->getStream());
    Stream data;
    EXPECT_FALSE(in->readData("nested", data));
}

TEST_P(TextForms, CarryAMap) {
    const StrStrMap map{{"Log.Level", "3"}, {"empty", ""}};
    textWrite(*out, "map", map);
    const auto in = readBack();
    StrStrMap read{{"old", "1"}};
    EXPECT_TRUE(textRead(*in, "map", read));
    EXPECT_EQ(read, map);
    EXPECT_EQ(in->getCount("map"), 1);
    EXPECT_FALSE(textRead(*in, "map", read, 1));
    EXPECT_TRUE(read.empty());
}

TEST_P(TextForms, HaveNothingAboveTheRoot) {
    out->writeEnd();
    out->writeEnd();
    EXPECT_EQ(failureOf([&] { out->write("a", 1); }), "null pointer");
}

TEST(Xml, PrintsIndentedAndInTheOrderOfTheNames) {
    const auto out = OputStream::create(StreamXml);
    EXPECT_EQ(out->getStream().view(), "\1");
    out->write("aa", Stream());
    out->writeStart("r");
    out->write("s", "x&y<>'\"");
    out->writeEnd();
    out->write("b", 1.5);
    EXPECT_EQ(out->getText(), "\n<b>1.5</b>\n<r>\n\t<s>x&amp;y&lt;&gt;&apos;&quot;</s>\n</r>\n<aa/>");
}

TEST(Xml, ReadsAttributesAsMembersAndBadNumbersAsZero) {
    const auto in = IputStream::create(StreamXml, "<m k='1'><b> true</b><n> 0x0c </n><n>12a</n></m>");
    ASSERT_TRUE(in->readStart("m"));
    EXPECT_EQ(valueOf<bool>(in, "k"), true);
    EXPECT_EQ(valueOf<bool>(in, "b"), false);
    EXPECT_EQ(valueOf<int>(in, "n", 0), 12);
    EXPECT_EQ(valueOf<int>(in, "n", 1), 0);
    EXPECT_EQ(valueOf<Stream>(in, "n", 1), std::nullopt);
}

TEST(Xml, APeersTextNeverBecomesAnElement) {
    EXPECT_EQ(IputStream::create(StreamXml, "<a>&lt;x/&gt;</a>")->getStream().view(), "\1\n<a>&lt;x/&gt;</a>");
}

TEST(Xml, RefusesNamesThatAreNone) {
    const auto out = OputStream::create(StreamXml);
    for (const char* name : {"", "1a", "a b", "a x='1'", "a/><cmd", "a\xFF", "a\xC3\x97"})
        EXPECT_EQ(failureOf([&] { out->write(name, 1); }), String("invalid xml name:") + name);
    EXPECT_EQ(out->getText(), "");
    for (const char* name : {"_a", "a.b-c:1", "caf\xC3\xA9"})
        EXPECT_TRUE(isXmlName(name)) << name;
}

TEST(Xml, LimitsNesting) {
    const auto failureAt = [](int depth) {
        String text = "<a/>";
        while (--depth > 0)
            text = "<a>" + text + "</a>";
        return failureOf([&] { IputStream::create(StreamXml, text); });
    };
    EXPECT_EQ(failureAt(256), "");
    EXPECT_EQ(failureAt(257), "invalid xml stream");
    EXPECT_EQ(failureAt(5000), "invalid xml stream");
}

TEST(Json, PrintsCompactlyAndInTheOrderOfTheNames) {
    const auto out = OputStream::create(StreamJson);
    EXPECT_EQ(out->getStream().view(), "\2{}");
    out->markArray("list");
    out->markArray("never");
    out->write("list", 7);
    out->write("b", true);
    out->write("b", Stream());
    out->write("a", "\b\t\n\f\r\"/\\\1");
    out->write("cc", Stream("\xFF\xFF\xFF", 3));
    EXPECT_EQ(out->getText(), R"({"a":"\b\t\n\f\r\"\/\\)"
                              "\1"
                              R"(","b":[true,{}],"cc":"////","list":[7]})");
}

TEST(Json, ANameCannotAddMembers) {
    const auto out = OputStream::create(StreamJson);
    out->write("a/\":1,\"cmd", 2);
    EXPECT_EQ(out->getText(), R"({"a/\":1,\"cmd":2})");
}

TEST(Json, ConvertsWhatItFinds) {
    const auto in = IputStream::create(StreamJson, R"({"null":null,"text":"12","number":5,"list":[1,{"k":2}]})");
    EXPECT_EQ(valueOf<String>(in, "null"), std::nullopt);
    EXPECT_EQ(valueOf<int>(in, "text"), 12);
    EXPECT_EQ(valueOf<bool>(in, "text"), true);
    EXPECT_EQ(valueOf<String>(in, "number"), "5");
    EXPECT_FALSE(in->readStart("number"));

    ASSERT_TRUE(in->readStart("list", 0));
    in->readEnd();
    in->readEnd();
    ASSERT_TRUE(in->readStart("list", 1));
    EXPECT_EQ(valueOf<int>(in, "k"), 2);
}

TEST(Json, ARootThatIsNoObjectHasNoMembers) {
    for (const char* text : {"12", "[1]"}) {
        const auto in = IputStream::create(StreamJson, text);
        StrSet names;
        in->getNames(names);
        EXPECT_TRUE(names.empty());
        EXPECT_EQ(valueOf<int>(in, "a"), std::nullopt);
    }
}

} // namespace
} // namespace Common
