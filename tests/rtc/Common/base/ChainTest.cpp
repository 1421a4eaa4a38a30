#include "tests/rtc/Common/base/Chained.h"
#include "tests/rtc/Common/base/InParallel.h"

#include <gmock/gmock.h>
#include <latch>

namespace Common {
namespace {

using testing::_;
using testing::ElementsAre;
using testing::SizeIs;

const std::string As(Long, 'a'), Bs(Long, 'b');

TEST(Chain, LongRangesAreSharedAndShortOnesCopied) {
    const Stream longOne = chained({As});
    const void* place = longOne.view().data();
    EXPECT_THAT(placesOf(chained({"head"}) + longOne.slice(1)), SizeIs(1));

    Stream framed = chained({"head"}) + longOne;
    framed.putTail(As.data(), 100);
    framed.putHeadInt(8);
    EXPECT_THAT(placesOf(framed), ElementsAre(_, place, _));
    EXPECT_THAT(placesOf(framed.slice(8, Long)), ElementsAre(place));
    framed.cutHead(8);
    framed.cutTail(100);
    EXPECT_EQ(framed.view().data(), place);

    framed.putHeadByte(9);
    EXPECT_THAT(placesOf(framed), ElementsAre(_, place)) << "a text has no room in front";
}

TEST(Chain, TheSeventeenthPieceJoinsTheOthers) {
    const Stream full = chained(std::vector(BufferRef::MaxPieces, As));
    ASSERT_THAT(placesOf(full), SizeIs(BufferRef::MaxPieces));
    const std::string all(full.size(), 'a');

    Stream behind = full + chained({Bs}), before = full;
    before.putHeadByte('c');
    EXPECT_THAT(placesOf(behind), SizeIs(2));
    EXPECT_THAT(placesOf(before), SizeIs(testing::Le(2)));
    EXPECT_EQ(behind.view(), all + Bs);
    EXPECT_EQ(before.view(), 'c' + all);
    EXPECT_THAT(placesOf(full), SizeIs(BufferRef::MaxPieces));
}

// A peer decides how many pieces a message comes in.
TEST(Chain, EndlessGrowthMovesTheBytesOnlyAsOftenAsTheyDouble) {
    const Stream piece = chained({As});
    for (const bool looksEachTime : {false, true}) {
        Stream grown;
        int moves = 0;
        const void* place = nullptr;
        for (int i = 0; i < 1024; ++i) {
            grown += piece;
            const void* now = looksEachTime ? grown.view().data() : placesOf(grown).front();
            moves += std::exchange(place, now) != now;
        }
        EXPECT_LE(moves, 12);
    }
}

TEST(Chain, OfTwoOwnersTheFirstGrowsInPlaceAndTheSecondChains) {
    Stream first(As.data(), Long), second = first;
    const char* place = first.view().data();
    first.putHeadByte('1');
    second.putHeadByte('2');
    first.putTailByte('1');
    second.putTailByte('2');
    EXPECT_THAT(placesOf(first), ElementsAre(place - 1));
    EXPECT_THAT(placesOf(second), ElementsAre(_, place, _));
    EXPECT_EQ(first.view(), '1' + As + '1');
    EXPECT_EQ(second.view(), '2' + As + '2');
}

TEST(Chain, TheCursorReadsAcrossASeamAndWhatIsAddedBeforeIt) {
    const std::string number = "\x01\x02\x03\x04\x05\x06\x07\x08";
    for (int before = 1; before < 8; ++before) {
        Stream stream = chained({"x"});
        ASSERT_TRUE(stream.setReadPos(0));
        stream.putTail(number.data(), before);
        stream += chained({number.substr(before) + As});

        unsigned char byte = 0;
        long long value = 0;
        Stream rest;
        EXPECT_TRUE(stream.getByte(byte) && stream.getLong(value) && stream.getStream(rest, Long));
        EXPECT_EQ(value, 0x0102030405060708);
        EXPECT_EQ(rest, chained({As}));
        EXPECT_TRUE(isStillChained(stream));
    }
}

TEST(Chain, SearchesAndComparisonsLookAcrossSeamsWithoutJoining) {
    const std::string model = " " + As + "ban" + "ana" + Bs + "b" + "anan" + As + "\n";
    String text = chained({" " + As + "ban", "ana" + Bs + "b", "anan" + As + "\n"}).toString();
    const auto index = [](std::size_t found) { return static_cast<int>(found); };
    for (const std::string& needle : {std::string("banana"), std::string("nan"), "nana" + Bs + "ban", Bs + "x"}) {
        for (const int seam : {0, Long + 4, 2 * Long + 8, text.size()}) {
            for (int pos = std::max(seam - 8, 0); pos < seam + 8; ++pos) {
                EXPECT_EQ(text.find(needle.c_str(), pos), index(model.find(needle, pos)));
                EXPECT_EQ(text.rfind(needle.c_str(), pos), index(model.rfind(needle, pos)));
                EXPECT_EQ(text.matchAt(pos, needle.c_str()), index(model.find(needle, pos)) == pos);
                EXPECT_EQ(text.findFirstOf("n\n", pos), index(model.find_first_of("n\n", pos)));
            }
        }
    }
    const String less = chained({model.substr(0, Long), model.substr(Long, model.size() - Long - 1) + "\t"}).toString();
    EXPECT_TRUE(text == model.c_str() && text == String(model) && String(model) == text);
    EXPECT_TRUE(less < text && text > less && less < String(model));
    text.trim();
    EXPECT_EQ(text.str(), model.substr(1, model.size() - 2));
    EXPECT_TRUE(isStillChained(text) && isStillChained(less));
}

TEST(Chain, ThreadsThatJoinOneValueAllGetTheSameBytesAndKeepThem) {
    constexpr int Rounds = 200;
    std::vector<String> texts;
    for (int round = 0; round < Rounds; ++round)
        texts.push_back(chained({As, Bs}).toString());
    std::latch start(4);
    inParallel(Rounds, [&](int thread, int round) {
        if (round == 0)
            start.arrive_and_wait();
        const String& shared = texts[round];
        const std::string_view piece = shared.contents().pieces().back().view();
        String own = shared;
        if (thread == 0)
            own += "changed";
        const std::string_view view = shared.view();
        const char* text = shared.c_str();
        own.trim();
        EXPECT_EQ(shared.view().data(), view.data());
        EXPECT_EQ(shared.c_str(), text);
        EXPECT_TRUE(view == As + Bs && text == As + Bs && piece == Bs);
    });
}

} // namespace
} // namespace Common
