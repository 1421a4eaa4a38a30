#pragma once

#include <atomic>
#include <mutex>
#include <string>

namespace vyx {

enum class DeviceType { Microphone = 1, Speaker = 2, Camera = 3 };

/// Lets the user try the microphone and the loudspeaker outside a room. The camera needs no more than its preview.
class DeviceTests {
public:
    /// `file` is what the loudspeaker plays. Gives 0, or -1 when the test can't start or runs already.
    int start(DeviceType type, const std::string& file);
    void stop(DeviceType type);
    /// The last that was measured, in percent.
    int microphoneLevel() const { return _microphoneLevel; }

private:
    /// Both give why they have failed, or null.
    const char* startMicrophone();
    const char* startSpeaker(const std::string& file);

    std::atomic<int> _microphoneLevel = 0;
    std::mutex _mutex;
    uint32_t _microphoneStream = 0;
    bool _speakerPlays = false;
};

} // namespace vyx
