#include "rtc/src/client/base/JsonValue.h"

#include <gtest/gtest.h>

namespace {

using vyx::JsonValue;

TEST(JsonValue, ReadsLenientlyAndWritesInKeyOrder) {
    const std::pair<std::string, std::string> cases[] = {
        {R"( {"b": 1.50, "a": [true, {"x":"\"\u4e2d"}], "b2":{}} )",
         R"({"a":[true,{"x":"\"\u4e2d"}],"b":1.50,"b2":{}})"},
        {R"({"a":1,"a":2})", R"({"a":2})"},
        {R"("VyxRoomTitle":"a,b")", R"({"VyxRoomTitle":"a,b"})"},
        {R"(VyxActorStates:"12",VyxActorStatesMask:8,)", R"({"VyxActorStates":"12","VyxActorStatesMask":8})"},
        {"a:{b:[1,2]},c:3", R"({"a":{"b":[1,2]},"c":3})"},
        {"1,2,3", "[1,2,3]"},
        {"[1],[2]", "[[1],[2]]"},
        {R"({"a":1} {"b":2})", R"({"a":1})"},
        {std::string("7\0{", 3), "7"},
    };
    for (const auto& [text, written] : cases)
        EXPECT_EQ(JsonValue::parsed(text).write(), written) << text;
}

TEST(JsonValue, AnUnreadableTextLeavesItEmpty) {
    const std::string tooDeep = std::string(100'000, '[') + std::string(100'000, ']');
    for (const std::string text :
         {"", " ", "{", "[1}", "]", R"("open)", R"("\x")", R"("\u12g4")", "caf\xC3\xA9", tooDeep.c_str()}) {
        JsonValue value = JsonValue::number(1);
        EXPECT_FALSE(value.parse(text)) << text.substr(0, 20);
        EXPECT_TRUE(value.isEmpty());
    }
}

TEST(JsonValue, NestingByColonsDoesNotExhaustTheStack) {
    std::string text;
    for (int i = 0; i < 200'000; ++i)
        text += "[]:";
    EXPECT_TRUE(JsonValue::parsed(text).isObject());
}

TEST(JsonValue, WhatWasOnlyLookedAtIsNotWritten) {
    JsonValue value;
    value.member("x");
    value.member("list").element(2) = JsonValue::text("c");
    EXPECT_EQ(value.write(), R"({"list":["c"]})");
    EXPECT_TRUE(value["list"]["no object"]["at all"].isEmpty());
}

TEST(JsonValue, Escapes) {
    EXPECT_EQ(JsonValue::escape("a\t\"\\n\x01"), "a\\t\\\"\\\\n\x01");
    EXPECT_EQ(JsonValue::escapeOnce(R"(a\"b \u4e2d " \q \)"), R"(a\"b \u4e2d \" \\q \\)");
}

} // namespace
