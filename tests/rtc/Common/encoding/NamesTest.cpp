#include "Common/ObjectId.h"

#include <gtest/gtest.h>

namespace Common {
namespace {

TEST(ObjectId, IsReadAndPrinted) {
    struct Case {
        const char* text;
        StrVec categories;
        const char *identity, *adapter, *suffix, *printed;
    };
    const Case cases[] = {
        {"Cat/obj", {"Cat"}, "obj", "", "", "Cat/obj"},
        {" a / b\t/c d @ Adp$x$y\n", {"a", "b"}, "c d", "Adp", "x$y", "a/b/c d@Adp$x$y"},
        {"obj@", {}, "obj", "", "", "obj"},
        {"obj@$x", {}, "obj", "", "x", "obj@$x"},
        {"[a:<b/>@]/{\\}:]/}@A", {"[a:<b/>@]"}, "{\\}:]/}", "A", "", "[a:<b/>@]/{\\}:]/}@A"},
        {"[never/closed\\", {}, "[never/closed\\", "", "", "[never/closed\\"},
        {"obj:tcp -p 80 -h ::1; ;udp -pt", {}, "obj", "", "", "obj:tcp -h ::1 -p 80;udp -pt;"},
    };
    for (const Case& expected : cases) {
        ObjectId id("old/old@old$old");
        ASSERT_TRUE(decodeObjectId(expected.text, id)) << expected.text;
        EXPECT_EQ(std::tie(id.categories, id.identity, id.adapter, id.suffix),
                  std::tie(expected.categories, expected.identity, expected.adapter, expected.suffix));
        EXPECT_EQ(encodeObjectId(id), expected.printed);
    }
}

TEST(ObjectId, RefusesMalformedTexts) {
    ObjectId id;
    for (const char* text : {"", " ", "/obj", "a//b", "a/", "@A", "obj@a/b", "obj:", "obj: ; ;", "obj:[a:b]"})
        EXPECT_FALSE(decodeObjectId(text, id)) << text;
    EXPECT_TRUE(decodeObjectId(std::string(1 << 20, '['), id));
}

TEST(ObjectId, IsOrderedByItsPathAlone) {
    EXPECT_LT(ObjectId("z/b"), ObjectId("aa"));
    EXPECT_LT(ObjectId("z/a"), ObjectId("z/b/a"));
    EXPECT_FALSE(ObjectId("a@A") < ObjectId("a@B"));
}

TEST(Endpoint, ReadsItsOptions) {
    const std::pair<const char*, Endpoint> cases[] = {
        {"tcp -foo bar -pt", {"tcp", "", 0, -1, {}}},
        {" stcp\t-h a -p 0x50 -z 10;", {"stcp", "a", 80, 128, {}}},
        {"udp -z 0x200 -p 010..65535", {"udp", "", 0, 512, {{"pmin", "8"}, {"pmax", "65535"}}}},
        {"sudp -pt -hdflt -mdflt", {"sudp", "", 0, -1, {{"pt", "1"}, {"hdflt", "1"}, {"mdflt", "1"}}}},
        {"tcp -m a -m:10. b", {"tcp", "", 0, -1, {{"m:", "a"}, {"m:10.", "b"}}}},
    };
    Endpoint endpoint;
    for (const auto& [text, expected] : cases) {
        EXPECT_TRUE(decodeEndpoint(text, endpoint)) << text;
        EXPECT_EQ(endpoint, expected) << text;
    }
}

TEST(Endpoint, RefusesMalformedTexts) {
    Endpoint endpoint;
    for (const char* text : {"", "tcpx -h a", "tcp -h", "tcp -h -p", "tcp -p 0", "tcp -p 65536", "tcp -p 8x",
                             "tcp -p 5..5", "tcp -p ..5", "tcp -p 1..65536", "tcp -z -1", "tcp -z", "tcp -m:a -p 1"})
        EXPECT_FALSE(decodeEndpoint(text, endpoint)) << text;

    EndpointVec endpoints;
    EXPECT_FALSE(decodeEndpointVec("tcp;bad;udp", endpoints));
    EXPECT_EQ(endpoints.size(), 1U);
}

TEST(Endpoint, ASelectorChoosesTheLongestMapping) {
    Endpoint endpoint;
    ASSERT_TRUE(decodeEndpoint("udp -m:ab m3 -pt -hdflt -m:a m2 -m m1 -z 128 -p 80 -h h", endpoint));
    EXPECT_TRUE(endpoint.hasFlag(Endpoint::DefaultHosts));
    EXPECT_FALSE(endpoint.hasFlag(Endpoint::DefaultMaps));
    EXPECT_EQ(encodeEndpoint(endpoint), "udp -h h -p 80 -z 128 -m m1 -pt -m:a m2 -m:ab m3;");
    EXPECT_EQ(encodeEndpoint(endpoint, "abc"), "udp -h m3 -p 80 -z 128 -pt;");
    EXPECT_EQ(endpoint.getHost("x"), "m1");
    endpoint.options.erase(Endpoint::MappedHost);
    EXPECT_EQ(endpoint.getHost("x"), "h");
}

TEST(Endpoint, DefaultHostsAndMapsAreAdded) {
    StrVec hosts{"old"};
    EXPECT_TRUE(decodeEndpointHosts("-h a;-m x -h b", hosts));
    EXPECT_FALSE(decodeEndpointHosts("-h -h", hosts));
    EXPECT_EQ(hosts, (StrVec{"old", "a", "b"}));

    StrStrMap maps;
    EXPECT_TRUE(decodeEndpointMaps("-h a -m x -m:1 y", maps));
    EXPECT_FALSE(decodeEndpointMaps("-m:2", maps));
    EXPECT_EQ(maps, (StrStrMap{{"m:", "x"}, {"m:1", "y"}}));
}

} // namespace
} // namespace Common
