#include "rtc/src/util/Inet.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

TEST(Inet, AddressesAreInHostOrder) {
    EXPECT_EQ(Zos_InetAddr("10.0.1.255"), 0x0A0001FFu);
    EXPECT_EQ(Zos_InetIpToStr(0x0A0001FF), "10.0.1.255");
    EXPECT_EQ(Zos_InetAddr("10.0.1"), std::nullopt);
    EXPECT_NE(Zos_InetGetLocalIp() >> 24, 127u);
}

TEST(Inet, ABoundPortIsNotFree) {
    const int holder = socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(holder, reinterpret_cast<sockaddr*>(&address), size), 0);
    getsockname(holder, reinterpret_cast<sockaddr*>(&address), &size);
    EXPECT_FALSE(Zos_InetUdpPortIsFree(ntohs(address.sin_port)));
    EXPECT_TRUE(Zos_InetUdpPortIsFree(0));
    close(holder);
}
