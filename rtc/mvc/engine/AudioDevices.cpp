#include "rtc/mvc/engine/AudioDevices.h"

#include "rtc/mvc/engine/Refusals.h"

namespace rtc::mvc {

using qivmme::SoundDeviceName;
using qivmme::VoEHardware;

/// The engine's calls for one kind of device, and what their failures are called.
struct AudioDevices::Kind {
    int (VoEHardware::*count)(int&);
    int (VoEHardware::*describe)(int, SoundDeviceName&);
    int (VoEHardware::*choose)(int);
    const char* counting;
    const char* describing;
    const char* choosing;
};

const AudioDevices::Kind AudioDevices::Input{&VoEHardware::GetNumOfRecordingDevices,
                                             &VoEHardware::GetRecordingDeviceName,
                                             &VoEHardware::SetRecordingDevice,
                                             "get input device count.",
                                             "get input device.",
                                             "set input device."};
const AudioDevices::Kind AudioDevices::Output{&VoEHardware::GetNumOfPlayoutDevices,
                                              &VoEHardware::GetPlayoutDeviceName,
                                              &VoEHardware::SetPlayoutDevice,
                                              "get output device count.",
                                              "get output device.",
                                              "set output device."};

void AudioDevices::refresh() {
    if (SoundDeviceName device; _hardware.GetCurrentRecordingDevice(device) >= 0)
        _input = device;
    if (SoundDeviceName device; _hardware.GetCurrentPlayoutDevice(device) >= 0)
        _output = device;
}

int AudioDevices::DevGetInput(std::string& name) const {
    warnObsolete();
    name = _input.name;
    return ZOS_OK;
}

int AudioDevices::DevSetInput(const std::string& name) {
    mvcLog.info("%s set input device to '%s'.", __func__, name.c_str());
    return choose(Input, name, _input);
}

int AudioDevices::DevGetInputCount(uint32_t& devices) const {
    if (count(Input, devices) != ZOS_OK)
        return ZOS_FAILED;
    mvcLog.info("%s input device count: %d.", __func__, devices);
    return ZOS_OK;
}

int AudioDevices::DevEnumInput(uint32_t index, std::string& name) const {
    if (nameAt(Input, index, name) != ZOS_OK)
        return ZOS_FAILED;
    mvcLog.info("%s input device<%d> is '%s'.", __func__, index, name.c_str());
    return ZOS_OK;
}

int AudioDevices::DevGetOutput(std::string& name) const {
    warnObsolete();
    bool loudspeaker = false;
    const bool routeIsKnown = _hardware.GetLoudspeakerStatus(loudspeaker) == 0;
    name = (!routeIsKnown ? "" : loudspeaker ? "speaker " : "headset ") + _output.name;
    return ZOS_OK;
}

int AudioDevices::DevSetOutput(const std::string& name) {
    return choose(Output, name, _output);
}

int AudioDevices::DevGetOutputCount(uint32_t& devices) const {
    return count(Output, devices);
}

int AudioDevices::DevEnumOutput(uint32_t index, std::string& name) const {
    return nameAt(Output, index, name);
}

int AudioDevices::count(const Kind& kind, uint32_t& count, const char* operation) const {
    warnObsolete(operation);
    int devices = 0;
    const int result = checked((_hardware.*kind.count)(devices), kind.counting, operation);
    count = result == ZOS_OK ? devices : 0;
    return result;
}

int AudioDevices::nameAt(const Kind& kind, uint32_t index, std::string& name, const char* operation) const {
    warnObsolete(operation);
    SoundDeviceName device;
    const int result = checked((_hardware.*kind.describe)(int(index), device), kind.describing, operation);
    name = device.name;
    return result;
}

int AudioDevices::choose(const Kind& kind, const std::string& name, SoundDeviceName& chosen, const char* operation) {
    uint32_t devices = 0;
    if (count(kind, devices, operation) != ZOS_OK)
        return ZOS_FAILED;
    for (int index = 0; index < int(devices); ++index) {
        SoundDeviceName device;
        if ((_hardware.*kind.describe)(index, device) != 0 || device.name != name)
            continue;
        if (failed((_hardware.*kind.choose)(index), kind.choosing, operation))
            return ZOS_FAILED;
        chosen = device;
        break;
    }
    return ZOS_OK;
}

} // namespace rtc::mvc
