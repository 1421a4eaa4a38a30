#pragma once

#include "rtc/media/api/VoEHardware.h"

namespace rtc::mvc {

/// The engine's microphones and loudspeakers by name. The operations are obsolete, and warn.
class AudioDevices {
public:
    explicit AudioDevices(qivmme::VoEHardware& hardware) : _hardware(hardware) {}

    /// Asks the engine which devices are in use. Until then, or until one is chosen, their names are empty.
    void refresh();
    const std::string& inputName() const { return _input.name; }
    const std::string& outputName() const { return _output.name; }

    int DevGetInput(std::string& name) const;
    /// A name that no device has changes nothing, and succeeds.
    int DevSetInput(const std::string& name);
    int DevGetInputCount(uint32_t& count) const;
    int DevEnumInput(uint32_t index, std::string& name) const;

    int DevGetOutput(std::string& name) const;
    int DevSetOutput(const std::string& name);
    int DevGetOutputCount(uint32_t& count) const;
    int DevEnumOutput(uint32_t index, std::string& name) const;

private:
    struct Kind;
    static const Kind Input;
    static const Kind Output;

    int count(const Kind& kind, uint32_t& count, const char* operation = __builtin_FUNCTION()) const;
    int nameAt(const Kind& kind, uint32_t index, std::string& name, const char* operation = __builtin_FUNCTION()) const;
    int choose(const Kind& kind, const std::string& name, qivmme::SoundDeviceName& chosen,
               const char* operation = __builtin_FUNCTION());

    qivmme::VoEHardware& _hardware;
    qivmme::SoundDeviceName _input;
    qivmme::SoundDeviceName _output;
};

} // namespace rtc::mvc
