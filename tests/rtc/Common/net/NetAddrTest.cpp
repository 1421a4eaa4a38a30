#include "Common/NetAddr.h"

#include <gtest/gtest.h>

namespace Common {
namespace {

TEST(NetAddr, ReadsAndWritesAddresses) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "0.0.0.0"},
        {"10.20.30.255", "10.20.30.255"},
        {" 0x7f .\t010. 0.1\r\n", "127.8.0.1"},
        {"1:2:3:4:5:6:7:FFFF", "0001:0002:0003:0004:0005:0006:0007:ffff"},
        {"fe80:: a :b", "fe80:0000:0000:0000:0000:0000:000a:000b"},
        {"1:2:3:4:5:6:7::", "0001:0002:0003:0004:0005:0006:0007:0000"},
        {"::", "0000:0000:0000:0000:0000:0000:0000:0000"},
        {"::1", "0000:0000:0000:0000:0000:0000:0000:0001"},
        {"::ffff:1.2.3.4", "0000:0000:0000:0000:0000:ffff:0102:0304"},
        {"1:2:3:4:5:6:1.2.3.4", "0001:0002:0003:0004:0005:0006:0102:0304"},
    };
    for (const auto& [text, expected] : cases) {
        const auto addr = net_addr_make(text, 0xABCD);
        ASSERT_TRUE(addr) << text;
        EXPECT_EQ(addr->host(), expected);
        EXPECT_EQ(addr->port(), 0xABCD);
    }
}

TEST(NetAddr, RefusesMalformedTexts) {
    for (const char* text : {"1.2.3",
                             "1.2.3.4.5",
                             "1.2.3.",
                             "1. .3.4",
                             "1.2.3.256",
                             "1.2.3.-4",
                             "1.2.3.08",
                             "1.2.3.4:80",
                             "1.2.3.4x",
                             "1.2.3.0000000000000001",
                             "example.com",
                             ":",
                             ":::",
                             ":1::",
                             "1::2:",
                             "1::2::3",
                             "10000::",
                             "g::",
                             "1:2:3:4:5:6:7",
                             "1:2:3:4:5:6:7:8:9",
                             "1:2:3:4::5:6:7:8",
                             "1:2:3:4:5:1.2.3.4",
                             "1.2.3.4::",
                             "::1.2.3.4:5"})
        EXPECT_FALSE(net_addr_make(text, 1)) << text;
}

TEST(NetAddr, ComparesFamilyAddressAndPort) {
    EXPECT_EQ(net_addr_make("::1", 5), net_addr_make("0:0:0:0:0:0:0:1", 5));
    EXPECT_EQ(net_addr_make("", 5, AF_INET6), net_addr_make("::", 5));
    EXPECT_NE(net_addr_make("::1", 5), net_addr_make("::2", 5));
    EXPECT_NE(net_addr_make("1.2.3.4", 5), net_addr_make("1.2.3.4", 6));
    EXPECT_NE(net_addr_make("0.0.0.0", 5), net_addr_make("::", 5));
}

} // namespace
} // namespace Common
