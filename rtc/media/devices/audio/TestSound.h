#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>

namespace qivmme {

/// For tests and benchmarks: while it lives, it stands in for the devices of the paths that are started, before or
/// after it was made. Its end stops both paths. There is one at a time. Both functions get 10 ms of mono sound at 16
/// kHz on the voice engine's thread, and never after the destructor; either may be empty.
class TestSound {
public:
    /// Fills a block that is silent at first.
    using Microphone = std::function<void(std::span<int16_t> samples)>;
    using Speaker = std::function<void(std::span<const int16_t> samples)>;

    TestSound(Microphone microphone, Speaker speaker);
    ~TestSound();
    TestSound(const TestSound&) = delete;
    TestSound& operator=(const TestSound&) = delete;

private:
    class Device;
    std::shared_ptr<Device> _device;
};

} // namespace qivmme
