#pragma once

#include "rtc/media/api/VoiceObservers.h"

namespace qivmme {

/// The sound devices. Index 0 is always there: the system's default device, or what a setting puts in its place.
class VoEHardware {
public:
    virtual ~VoEHardware() = default;

    virtual int RegisterObserver(VoEDeviceObserver& observer) = 0;

    virtual int GetNumOfRecordingDevices(int& count) = 0;
    virtual int GetNumOfPlayoutDevices(int& count) = 0;
    virtual int GetRecordingDeviceName(int index, SoundDeviceName& device) = 0;
    virtual int GetPlayoutDeviceName(int index, SoundDeviceName& device) = 0;
    virtual int GetCurrentRecordingDevice(SoundDeviceName& device) = 0;
    virtual int GetCurrentPlayoutDevice(SoundDeviceName& device) = 0;
    virtual int SetRecordingDevice(int index) = 0;
    virtual int SetPlayoutDevice(int index) = 0;

    // Linux has no processing of its own, so the engine's runs when either it or the system's is asked for.
    virtual int EnableBuiltInAEC(bool on) = 0;
    virtual int SetAGC(bool on) = 0;

    /// A desktop has no earpiece: it is always on, and switching it off fails.
    virtual int SetLoudspeakerStatus(bool on) = 0;
    virtual int GetLoudspeakerStatus(bool& on) = 0;
};

} // namespace qivmme
