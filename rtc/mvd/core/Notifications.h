#pragma once

#include "rtc/media/api/VideoObservers.h"
#include "rtc/mme/common/EventListeners.h"
#include "rtc/mme/common/ModuleTask.h"
#include "rtc/mvd/MvdEvents.h"
#include "rtc/mvd/core/StreamTable.h"

namespace rtc::mvd {

using EventListeners = EventListeners<MvdEvnt>;

/// All that the engine reports, on its own threads. Each report is posted to the module's task, where it goes into its
/// stream's statistics and to the listeners; one whose stream has gone by then is dropped.
class Notifications final : public qivmme::ViEDecoderObserver,
                            public qivmme::ViEEncoderObserver,
                            public qivmme::ViECaptureObserver,
                            public qivmme::ViERenderObserver,
                            public qivmme::ViENetworkObserver,
                            public qivmme::ViERTPObserver,
                            public qivmme::ViERTCPObserver {
public:
    Notifications(ModuleTask task, const StreamTable& streams, const EventListeners& listeners)
        : _task(std::move(task)), _streams(streams), _listeners(listeners) {}

    void onIncomingCodec(int channel, const qivmme::VideoCodec& codec) override;
    void onIncomingRate(int channel, int frameRate, int kbps) override;
    void onDecodedPictures(int channel, int count) override;
    void onKeyFrameWanted(int channel) override;
    void onDecodeError(int channel, int count) override;

    void onOutgoingRate(int channel, const qivmme::EncoderStatistics& statistics) override;
    void onProtectionRate(int channel, uint32_t videoBps, uint32_t fecBps, uint32_t nackBps) override;
    void onEncodeError() override;
    void onEncodedSize(int channel, int width, int height) override;
    void onSendLevels(int channel, int width, int height, uint32_t levels) override;

    void onCaptureFrameRate(int captureId, int frameRate) override;
    void onCaptureSize(int captureId, int width, int height) override;

    void onRenderFormat(int channel, int width, int height, int degrees, bool backCamera) override;
    void onRenderFrameRate(int channel, int frameRate) override;

    void onPacketTimeout(int channel, qivmme::PacketTimeoutKind kind) override;
    void onNetworkClasses(int channel, int receiveClass, int sendClass) override;

    void onRtpApplicationData(int channel, uint8_t subtype, ByteSpan data, uint32_t timestamp) override;
    void onRtcpApplicationData(int channel, uint8_t subtype, uint32_t name, ByteSpan data) override;

private:
    void post(int channel, std::function<void(MvdStream&)> work) const;
    void postEvent(int channel, MvdEvnt event) const;

    const ModuleTask _task;
    const StreamTable& _streams;
    const EventListeners& _listeners;
};

} // namespace rtc::mvd
