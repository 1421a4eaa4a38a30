#include "rtc/sessions/names/UserUri.h"
#include "rtc/sessions/rse/conference/ConfUri.h"

#include <gtest/gtest.h>

using Common::StrStrMap;

namespace {

TEST(ConfUri, IsBuiltInOrderWithoutThePasswordAndReadBack) {
    StrStrMap props{{"protocol", "vyxi://"}, {"roomid", "R1"},  {"agent", "#VYXI/7"}, {"number", "7"},   {"title", ""},
                    {"video", "1"},          {"viewmode", "2"}, {"vidquality", "0"},  {"vidsquare", "0"}};
    const std::string uri = "vyxi://R1?agent=#VYXI/7&number=7&title=&video=1&viewmode=2&vidquality=0&vidsquare=0";
    EXPECT_EQ(Rse_ConfParseUri(uri), props);

    props["password"] = "secret";
    EXPECT_EQ(Rse_ConfUri(props), uri);
    props["title"] = "&Video&agent=#VYXI/8";
    EXPECT_EQ(Rse_ConfUri(props), uri);
    props["number"] = "";
    EXPECT_EQ(Rse_ConfUri(props), std::nullopt);
}

TEST(ConfUri, IsReadLeniently) {
    EXPECT_EQ(
        Rse_ConfParseUri("VYXI://Room?Title=Tea&cake&&capacity=8&video=0&video=1&password="),
        (StrStrMap{{"protocol", "vyxi://"}, {"roomid", "Room"}, {"title", "Tea"}, {"video", "1"}, {"password", ""}}));
    for (const char* uri :
         {"", "vyxi:/", "http://room", "vyxi://", "vyxi://?a=b", "vyxi://r?numbers=1", "vyxi://r?title"})
        EXPECT_EQ(Rse_ConfParseUri(uri), std::nullopt) << uri;
}

TEST(UserUri, ChecksTheIdByItsType) {
    const std::pair<const char*, std::optional<std::string>> cases[] = {
        {"[username:a.b_c-d+e@x.y]", "a.b_c-d+e"},
        {"[username:a b@x.y]", std::nullopt},
        {"[username:ann@nodot]", std::nullopt},
        {"[phone:+8613@x.y]", "+8613"},
        {"[phone:12@x.y]", std::nullopt},
        {"[ph:1-234@x.y]", std::nullopt},
        {"[email:a@b.c@x.y]", "a@b.c"},
        {"[email:a.b@c@x.y]", std::nullopt},
        {"[qq:any thing@x.y]", "any thing"},
        {"[ann@x.y:1234]", std::nullopt},
        {"username:ann@x.y", std::nullopt},
    };
    for (const auto& [uri, id] : cases)
        EXPECT_EQ(Mtc_UserGetId(uri), id) << uri;

    EXPECT_TRUE(Mtc_UserIsValidId(MTC_USER_ID_UID, "1_2"));
    for (const char* uid : {"_12", "12_", "1_a", "1_2_3", "123"})
        EXPECT_FALSE(Mtc_UserIsValidId(MTC_USER_ID_UID, uid)) << uid;
}

} // namespace
