#include "Common/Stream.h"

#include <gtest/gtest.h>
#include <random>

namespace Common {
namespace {

// Streams that keep taking each other's bytes, each beside the std::string that it must equal.
class Sharing {
public:
    explicit Sharing(unsigned seed) : _random(seed) {}

    void step() {
        Pair& pair = _pairs[below(std::size(_pairs))];
        const Pair& other = _pairs[below(std::size(_pairs))];
        if (pair.model.size() > 3000 || below(3) == 0)
            shrink(pair, other);
        else
            grow(pair, other);
    }

    void check() const {
        for (const Pair& pair : _pairs) {
            ASSERT_EQ(pair.stream.view(), pair.model);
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
    int someLength() { return below(below(4) == 0 ? 400 : 20); }

    void grow(Pair& pair, const Pair& other) {
        const std::string fresh(someLength() + 1, static_cast<char>('a' + below(26)));
        const int len = static_cast<int>(fresh.size());
        switch (below(5)) {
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
        default:
            pair.stream = Stream(other.stream.toString() + fresh);
            pair.model = other.model + fresh;
        }
    }

    void shrink(Pair& pair, const Pair& other) {
        const int len = someLength();
        const int pos = below(other.model.size() + 1);
        switch (below(5)) {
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
        default:
            pair.text = other.stream.toString();
            pair.lent = pair.text.c_str();
            pair.lentModel = other.model;
            pair.text += "changed";
        }
    }

    std::mt19937 _random;
    Pair _pairs[4];
};

TEST(Sharing, NoChangeShowsInAnotherStreamOrString) {
    for (unsigned seed = 0; seed < 20; ++seed) {
        Sharing sharing(seed);
        for (int step = 0; step < 2000; ++step) {
            sharing.step();
            ASSERT_NO_FATAL_FAILURE(sharing.check()) << "seed " << seed << ", step " << step;
        }
    }
}

} // namespace
} // namespace Common
