#pragma once

#include <functional>
#include <type_traits>
#include <vector>

namespace bench {

/// Calls `work` with 0 to `count` - 1. All cores take part, each with a process of its own, since the stack's clock and
/// runtime exist once in each process. `results` has room for `count` of `resultSize` bytes; no other thread may run.
void onAllCores(int count, size_t resultSize, void* results, const std::function<void(int index, void* result)>& work);

/// The same for a `work` that returns its result, which must be a plain value.
template <class Work>
auto onAllCores(int count, Work work) {
    using Result = std::invoke_result_t<Work, int>;
    static_assert(std::is_trivially_copyable_v<Result>);
    std::vector<Result> results(static_cast<size_t>(count));
    onAllCores(count, sizeof(Result), results.data(),
               [&](int index, void* result) { *static_cast<Result*>(result) = work(index); });
    return results;
}

} // namespace bench
