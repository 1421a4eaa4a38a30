#pragma once

#include "app/base/Number.h"
#include "app/base/Signal.h"

#include <gtest/gtest.h>

#include <ostream>

// So that failed expectations show texts and errors instead of bytes.
void PrintTo(const QString& text, std::ostream* out);
void PrintTo(const QByteArray& bytes, std::ostream* out);
namespace mirovo {
void PrintTo(const Error& error, std::ostream* out);
void PrintTo(const Number& number, std::ostream* out);
} // namespace mirovo

namespace support {

/// Runs the main loop until `condition` holds. It gives up only after far longer than any machine needs.
[[nodiscard]] bool runUntil(const std::function<bool()>& condition);
/// Runs what is posted to the main queue, and what that posts, and deletes what waits for deletion.
void drainMainQueue();

template <class T>
struct Outcome {
    std::vector<T> values;
    std::optional<mirovo::Error> error;
    bool completed = false;

    bool hasEnded() const { return completed || error; }
};

/// Notes all that a signal delivers for as long as it lives.
template <class T>
class Recorder : public Outcome<T> {
public:
    explicit Recorder(const mirovo::Signal<T>& signal) {
        signal.onSuccessOrEmpty([this] { this->completed = true; })
            .subscribe(
                _bag, [this](const T& value) { this->values.push_back(value); },
                [this](const mirovo::Error& failure) { this->error = failure; });
    }

private:
    mirovo::DisposeBag _bag;
};

/// Subscribes and runs the main loop until the signal has ended.
template <class T>
Outcome<T> await(const mirovo::Signal<T>& signal) {
    const Recorder<T> recorder(signal);
    EXPECT_TRUE(runUntil([&] { return recorder.hasEnded(); })) << "the signal never ended";
    return recorder;
}

/// The one value of a call. Any other outcome throws, which fails the test.
template <class T>
T valueOf(const mirovo::Signal<T>& signal) {
    const Outcome<T> outcome = await(signal);
    if (outcome.error)
        throw std::runtime_error("the call failed: " + testing::PrintToString(*outcome.error));
    if (outcome.values.size() != 1)
        throw std::runtime_error("the call delivered " + std::to_string(outcome.values.size()) + " values");
    return outcome.values.front();
}

/// The error of a call. Any other outcome throws, which fails the test.
template <class T>
mirovo::Error errorOf(const mirovo::Signal<T>& signal) {
    const Outcome<T> outcome = await(signal);
    if (!outcome.error || !outcome.values.empty())
        throw std::runtime_error("the call did not fail");
    return *outcome.error;
}

} // namespace support
