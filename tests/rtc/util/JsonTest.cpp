#include "rtc/src/util/Json.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace std::string_literals;
using rtc::Json;

namespace {

TEST(Json, PrintsCompactlyWhatItRead) {
    const std::pair<std::string, std::string> cases[] = {
        {R"( { "z" : [1, -2.5, true, null], "a" : {} } )", R"({"z":[1,-2.5,true,null],"a":{}})"},
        {R"({"b":1,"a":2,"b":3})", R"({"b":3,"a":2})"},
        {R"("a\/\"\n\u0000\u4e2d\ud83d\ude00")", R"("a/\"\n\u0000中😀")"},
        {"[0.1,2.0,1e300]", "[0.1,2.0,1e+300]"},
        {"[9223372036854775807,-9223372036854775808]", "[9223372036854775807,-9223372036854775808]"},
        {"9223372036854775808", "9223372036854775808.0"},
        {"null", "null"},
        {R"({ "名字" : "林知远", "list":["中\n文\\",-0.5E+3] })", R"({"名字":"林知远","list":["中\n文\\",-500.0]})"},
        {"[\"\xe4\xb8\x7f\",\"\xff\"]", "[\"\xe4\xb8\x7f\",\"\xff\"]"},
        {"[\"a\tb\n// 'c',]\"]", R"(["a\tb\n// 'c',]"])"},
        {"99999999999999999999", "18446744073709551616.0"},
    };
    for (const auto& [text, printed] : cases)
        EXPECT_EQ(Json::parse(text).value_or("refused").print(), printed);
}

TEST(Json, RefusesWhatIsNotExactlyOneValue) {
    const auto nested = [](size_t depth) { return std::string(depth, '[') + "1" + std::string(depth, ']'); };
    EXPECT_TRUE(Json::parse(nested(Json::MaxDepth - 1)));
    for (const std::string& text : {""s, "{"s, "{} x"s, "{}{}"s, "[1,]"s, R"({"a"})"s, "\"open"s, "[NaN]"s, "1e999"s,
                                    "{}\0{}"s, nested(Json::MaxDepth), nested(100000)})
        EXPECT_FALSE(Json::parse(text)) << text.substr(0, 20);
}

TEST(Json, RefusesWhatMerelyResemblesIt) {
    for (const char* text : {"{} 中", "\"\xe4\xb8", "{\"a\":1 , }", "['a']", "'a'", "Null", "[truE]", "01", "[1e]",
                             "1.5e+\n", "[1/**/]", "// a\n1"})
        EXPECT_FALSE(Json::parse(text)) << text;
}

TEST(Json, MissingAndMismatchedValuesGiveTheFallback) {
    const Json json = *Json::parse(R"({"room":{"id":7,"rate":2.9,"huge":1e19,"name":"x","none":null}})");
    const Json& room = json["room"];
    EXPECT_EQ(room["id"].asDouble(), 7);
    EXPECT_EQ(room["rate"].asInt(), 2);
    EXPECT_EQ(room["huge"].asInt(-1), -1);
    EXPECT_EQ(room["name"].asInt(-1), -1);
    EXPECT_EQ(room["id"].asString("?"), "?");
    EXPECT_TRUE(json["a"]["b"].asBool(true));
    EXPECT_TRUE(room.items().empty());
    EXPECT_TRUE(room.find("none"));
    EXPECT_FALSE(room.find("absent"));
}

TEST(Json, IsBuiltInOrderAndCopiedWhole) {
    Json json = Json::object({{"b", 1u}, {"a", "text"}});
    const Json before = json;
    json.set("b", false).set("list", Json().append(NAN).append(json["a"]));
    EXPECT_EQ(json.print(), R"({"b":false,"a":"text","list":[null,"text"]})");
    EXPECT_EQ(before.print(), R"({"b":1,"a":"text"})");
}

} // namespace
