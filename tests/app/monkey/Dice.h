#pragma once

#include <random>
#include <vector>

namespace mirovo::monkey {

/// All chance of one run.
class Dice {
public:
    explicit Dice(unsigned seed) : _engine(seed) {}

    int between(int lowest, int highest) { return std::uniform_int_distribution(lowest, highest)(_engine); }
    bool oneIn(int times) { return between(1, times) == 1; }
    /// An index, each as likely as its weight says.
    size_t weighted(const std::vector<double>& weights) {
        return std::discrete_distribution<size_t>(weights.begin(), weights.end())(_engine);
    }

    /// One of `choices`, which is not empty.
    template <class List>
    auto among(const List& choices) {
        return choices[between(0, int(std::size(choices)) - 1)];
    }
    template <class T>
    T among(std::initializer_list<T> choices) {
        return among(std::vector(choices));
    }

private:
    std::mt19937 _engine;
};

} // namespace mirovo::monkey
