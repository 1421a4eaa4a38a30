#pragma once

#include <functional>
#include <thread>
#include <vector>

/// Runs `step(thread, round)` on four threads at once, and waits for them.
inline void inParallel(int rounds, const std::function<void(int, int)>& step) {
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([=] {
            for (int round = 0; round < rounds; ++round)
                step(thread, round);
        });
}
