#include "rtc/src/client/qod/PicturePacer.h"

#include <gtest/gtest.h>

namespace {

using rtc::qod::Ms, rtc::qod::PicturePacer;

TEST(PicturePacer, ALimitOfNextToNothingHoldsNoPictureUpOnceItHasRisen) {
    for (const uint32_t lowLimit : {0, 2000}) {
        PicturePacer pacer;
        const rtc::Bytes payload(1000);
        pacer.keeps({}, payload, lowLimit, 0);
        pacer.keeps({}, payload, lowLimit, 0);
        int sent = 0;
        for (Ms now = 0; now < 1000; now += 30)
            sent += pacer.takeDue(200'000, now).has_value();
        EXPECT_EQ(sent, 1) << lowLimit;
    }
}

TEST(PicturePacer, ASmallerPictureThatFollowedIsNotDroppedWithTheLargeOne) {
    using rtc::qod::PacketType, rtc::qod::QodHeader;
    PicturePacer pacer;
    pacer.hold(true);
    const auto keep = [&](uint16_t sender, int highestLayer) {
        const QodHeader header{
            .senderIndex = sender, .type = PacketType::Camera, .flagByte = uint8_t(highestLayer << 4)};
        pacer.keeps(header, rtc::Bytes(100), 1'000'000, 0);
    };
    for (const int highestLayer : {2, 2, 0, 0}) {
        keep(1, highestLayer);
        // It has been small all the time.
        keep(2, 1);
    }
    pacer.dropWaiting();
    pacer.hold(false);
    std::vector<int> sent;
    while (const auto packet = pacer.takeDue(1'000'000, 0))
        sent.push_back(packet->header.flagByte >> 4);
    EXPECT_EQ(sent, std::vector({0, 0}));
}

TEST(PicturePacer, WhatALinkHasCarriedWhileItWasWideHoldsNoPictureUpOnceItIsNarrow) {
    PicturePacer pacer;
    const rtc::Bytes payload(1000);
    constexpr Ms Minute = 60'000;
    for (Ms now = 0; now < Minute; now += 20)
        EXPECT_FALSE(pacer.keeps({}, payload, 500'000, now));
    EXPECT_TRUE(pacer.keeps({}, payload, 200'000, Minute));
    EXPECT_TRUE(pacer.takeDue(200'000, Minute + 420));
}

} // namespace
