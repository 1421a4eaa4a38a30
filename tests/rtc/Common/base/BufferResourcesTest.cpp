#include "rtc/src/Common/base/BufferResources.h"

#include "rtc/src/Common/base/Buffer.h"
#include "tests/rtc/Common/base/Chained.h"
#include "tests/rtc/Common/base/InParallel.h"

#include <gtest/gtest.h>
#include <set>

namespace Common {
namespace {

const std::string As(Long, 'a');

/// How many records `work` adds to the pool.
template <class Work>
std::size_t growthBy(Work work) {
    const std::size_t before = BufferResources::recordCount();
    work();
    return BufferResources::recordCount() - before;
}

TEST(BufferResources, OneRangeTakesNoRecord) {
    std::vector<Stream> kept(BufferResources::recordCount() + 1);
    const auto fill = [&] {
        for (Stream& stream : kept) {
            stream += Stream(As.data(), Long).slice(1) + chained({"short"});
            stream.putHeadInt(1);
        }
    };
    EXPECT_EQ(growthBy(fill), 0U);
}

TEST(BufferResources, RecordsThatAnotherThreadBringsBackAreUsedAgain) {
    constexpr std::size_t Count = 1000;
    const auto passOn = [&] {
        std::set<Buffer*> taken;
        std::jthread([&] {
            for (std::size_t i = 0; i < Count; ++i)
                taken.insert(&BufferResources::take());
        }).join();
        EXPECT_EQ(taken.size(), Count);
        for (Buffer* record : taken) {
            EXPECT_TRUE(record->pieces().empty() && record->hasOneOwner());
            record->pushBack(BufferRef("used", 0));
            BufferResources::release(*record);
        }
    };
    EXPECT_LE(growthBy([&] { passOn(), passOn(), passOn(); }), Count + 3 * BufferResources::BatchSize);
}

TEST(BufferResources, NoRecordIsInTwoHandsAtOnce) {
    std::vector<Stream> exchange(300);
    inParallel(5000, [&](int thread, int round) {
        const std::string part(Long, static_cast<char>('a' + thread));
        Stream& place = exchange[(round * (thread + 1)) % exchange.size()];
        const Stream theirs = place;
        place = chained({part, part});
        EXPECT_EQ(theirs.slice(0, Long), theirs.slice(Long));
    });
}

TEST(BufferResources, AThreadThatEndsKeepsNoneEvenOfThoseItsLastDestructorsUse) {
    struct Late {
        Stream held;
        ~Late() { held = chained({As, As}); }
    };
    const auto comeAndGo = [] {
        for (int i = 0; i < 200; ++i)
            std::jthread([] {
                thread_local Late late;
                late.held = chained({As, As});
            });
    };
    EXPECT_LE(growthBy(comeAndGo), BufferResources::BatchSize);
}

TEST(BufferResourcesDeathTest, ServesStaticDestructors) {
    struct Last {
        Stream held = chained({As, As});
        ~Last() { std::fprintf(stderr, "pieces: %zu", placesOf(held + held).size()); }
    };
    const auto run = [] {
        static const Last last;
        std::exit(0);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "pieces: 4");
}

} // namespace
} // namespace Common
