#pragma once

#include "rtc/media/api/VoiceObservers.h"
#include "rtc/mme/common/ModuleTask.h"
#include "rtc/mvc/MvcEvents.h"

namespace rtc::mvc {

/// Takes the engine's notifications on the engine's threads, and passes them to the module's task as events that still
/// lack their stream.
class EngineObserver : public qivmme::VoiceEngineObserver,
                       public qivmme::VoERTCPObserver,
                       public qivmme::VoEDeviceObserver,
                       public qivmme::VoEFileObserver {
public:
    using Receiver = std::function<void(int channel, MvcEvnt event)>;

    EngineObserver(ModuleTask task, Receiver receiver) : _task(std::move(task)), _receiver(std::move(receiver)) {}

    void onVoiceEvent(int channel, qivmme::VoiceEvent event) override;
    void onRtcpApplicationData(int channel, uint8_t subtype, uint32_t name, ByteSpan data) override;
    void onDevicesUsable(bool usable) override;
    void onFileEnded(int channel) override;

private:
    void post(int channel, MvcEvnt event);

    const ModuleTask _task;
    const Receiver _receiver;
};

} // namespace rtc::mvc
