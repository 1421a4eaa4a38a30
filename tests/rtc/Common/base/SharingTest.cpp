#include "tests/rtc/Common/base/Chained.h"

#include <gtest/gtest.h>
#include <random>

namespace Common {
namespace {

// Streams that keep taking each other's bytes, each beside the std::string that it must equal.
class Sharing {
public:
    Sharing(unsigned seed, int longest) : _random(seed), _longest(longest) {}

    std::size_t mostPieces = 0;

    void step() {
        Pair& pair = _pairs[below(std::size(_pairs))];
        const Pair& other = _pairs[below(std::size(_pairs))];
        if (std::ssize(pair.model) > 16 * _longest || below(3) == 0)
            shrink(pair, other);
        else
            grow(pair, other);
        read(pair);
        mostPieces = std::max(mostPieces, placesOf(pair.stream).size());
    }

    void check() const {
        for (const Pair& pair : _pairs) {
            ASSERT_EQ(pair.stream.toString().str(), pair.model); // view() would join them all
            if (pair.lent) {
                ASSERT_EQ(pair.lent, pair.lentModel);
            }
        }
    }

private:
    struct Pair {
        Stream stream;
        std::string model;
        String text;
        const char* lent = nullptr; // of `text`
        std::string lentModel;
    };

    int below(std::size_t limit) { return static_cast<int>(_random() % limit); }
    int someLength() { return below(below(3) == 0 ? _longest : 20); }

    /// Around the end of one of its pieces.
    void read(Pair& pair) {
        const auto pieces = pair.stream.contents().pieces();
        int pos = -below(8);
        for (const BufferRef& piece : pieces.first(below(pieces.size() + 1)))
            pos += piece.size();
        long long number = 0;
        const bool isThere = pos >= 0 && pos + 8 <= std::ssize(pair.model);
        EXPECT_EQ(pair.stream.setReadPos(pos) && pair.stream.getLong(number), isThere);
        EXPECT_EQ(number, isThere ? rtc::loadBigEndian<long long>(&pair.model[pos]) : 0);
        for (const Pair& other : _pairs)
            EXPECT_EQ(pair.stream == other.stream, pair.model == other.model);
    }

    void grow(Pair& pair, const Pair& other) {
        std::string fresh(someLength() + 1, 'a');
        for (int i = 0; i < 8; ++i)
            fresh[i % fresh.size()] = fresh.rbegin()[i % fresh.size()] = static_cast<char>('a' + below(26));
        const int len = static_cast<int>(fresh.size());
        switch (below(8)) {
        case 0:
            fresh.copy(pair.stream.getTailBuf(len), len);
            pair.model += fresh;
            break;
        case 1:
            fresh.copy(pair.stream.getHeadBuf(len), len);
            pair.model.insert(0, fresh);
            break;
        case 2:
            pair.stream += other.stream;
            pair.model += other.model;
            break;
        case 3:
            pair.stream.putTail(other.stream.view().data(), other.stream.size());
            pair.model += other.model;
            break;
        case 4:
            pair.stream.putTail(other.stream, len, 4 * len);
            pair.model += other.model.substr(std::min(fresh.size(), other.model.size()), 4 * len);
            break;
        case 5:
        case 6:
            pair.stream += chained({fresh});
            pair.model += fresh;
            break;
        default:
            pair.stream = Stream(other.stream.toString() + fresh);
            pair.model = other.model + fresh;
        }
    }

    void shrink(Pair& pair, const Pair& other) {
        const int len = someLength();
        const int pos = below(other.model.size() + 1);
        switch (below(6)) {
        case 0:
            pair.stream.cutHead(len);
            pair.model.erase(0, len);
            break;
        case 1:
            pair.stream.cutTail(len);
            pair.model.resize(std::max(pair.model.size(), std::size_t(len)) - len);
            break;
        case 2:
            pair.stream = other.stream.slice(pos, len);
            pair.model = other.model.substr(pos, len);
            break;
        case 3:
            pair.stream = other.stream;
            pair.model = other.model;
            break;
        case 4:
            pair.stream.linearize();
            EXPECT_LE(placesOf(pair.stream).size(), 1U);
            break;
        default:
            pair.text = other.stream.toString();
            pair.lent = pair.text.c_str();
            pair.lentModel = other.model;
            pair.text += "changed";
        }
    }

    std::mt19937 _random;
    const int _longest;
    Pair _pairs[4];
};

TEST(Sharing, NoChangeShowsInAnotherStreamOrString) {
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "it has one thread, and the sanitizer takes minutes to follow its copies";
#endif
    std::size_t mostPieces = 0;
    for (unsigned seed = 0; seed < 20; ++seed) {
        Sharing sharing(seed, seed % 2 ? 400 : 4 * Long);
        for (int step = 0; step < 2000; ++step) {
            sharing.step();
            ASSERT_NO_FATAL_FAILURE(sharing.check()) << "seed " << seed << ", step " << step;
        }
        mostPieces = std::max(mostPieces, sharing.mostPieces);
    }
    EXPECT_EQ(mostPieces, std::size_t{BufferRef::MaxPieces}) << "the slots never ran out";
}

} // namespace
} // namespace Common
