#include "rtc/src/Common/net/NetPacketArray.h"

#include "tests/rtc/Common/net/NetFixture.h"

namespace Common {
namespace {

using NetPacketArrayTest = NetTest;

TEST_F(NetPacketArrayTest, CommitsAcrossPacketsAndReportsTooMuch) {
    NetPacketArray queue, older;
    queue.append(Stream("ghi", 3), 30);
    older.append(Stream("abc", 3), 10);
    older.append(Stream("def", 3), 20);
    queue.prependAll(older);
    EXPECT_EQ(older.totalSize(), 0u);

    queue.commitSize(4);
    EXPECT_EQ(queue.totalSize(), 5u);
    EXPECT_EQ(queue.front().ticks, 20u);
    EXPECT_EQ(queue.popFront().data.toString(), "ef");

    queue.commitSize(10);
    EXPECT_TRUE(queue.empty());
    EXPECT_EQ(logged("NetPacketArray::commitSize error:7:0"), 1);
}

} // namespace
} // namespace Common
