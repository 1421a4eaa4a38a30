#include "rtc/src/client/qod/SendHistory.h"

#include "rtc/src/client/qod/QodPacket.h"

#include <gtest/gtest.h>

namespace rtc::qod {
namespace {

TEST(SendHistory, TakesNoMoreMemoryForALargerPacket) {
    SendHistory history;
    history.setSize(1);
    history.Store(1, Bytes(20), 0);
    const size_t room = history.Find(1)->datagram.capacity();
    history.Store(2, Bytes(Mtu), 0);
    EXPECT_EQ(history.Find(2)->datagram.capacity(), room);
}

} // namespace
} // namespace rtc::qod
