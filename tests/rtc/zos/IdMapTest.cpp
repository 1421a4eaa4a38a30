#include "rtc/src/zos/IdMap.h"

#include <gmock/gmock.h>

using testing::Pair;

TEST(IdMap, IdsCountUpwardWrapAndSkipThoseInUse) {
    ZOS_OMAP<char> map(10, 13);
    EXPECT_EQ(map.add('a'), 10u);
    EXPECT_TRUE(map.addAt(11, 'b'));
    EXPECT_FALSE(map.addAt(11, 'x'));
    EXPECT_EQ(map.remove(10), 'a');
    EXPECT_EQ(map.find(10), nullptr);
    EXPECT_EQ(map.add('c'), 12u);
    EXPECT_EQ(map.add('d'), 13u);
    EXPECT_EQ(map.add('e'), 10u);
    EXPECT_EQ(map.add('x'), std::nullopt);
    EXPECT_THAT(std::vector(map.begin(), map.end()),
                testing::ElementsAre(Pair(10, 'e'), Pair(11, 'b'), Pair(12, 'c'), Pair(13, 'd')));
}
