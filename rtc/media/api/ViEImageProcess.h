#pragma once

#include "rtc/media/api/VideoObservers.h"

namespace qivmme {

class ViEImageProcess {
public:
    virtual ~ViEImageProcess() = default;

    /// Makes the colours of the received pictures stronger. It fails when it is already as asked.
    virtual int EnableColorEnhancement(int channel, bool on) = 0;

    virtual int RegisterCapturingRecordEffectFilter(int captureId, ViEEffectFilter& filter) = 0;
    virtual int DeregisterCapturingRecordEffectFilter(int captureId) = 0;
    virtual int RegisterIncomingRecordEffectFilter(int channel, ViEEffectFilter& filter) = 0;
    virtual int DeregisterIncomingRecordEffectFilter(int channel) = 0;
    virtual int RegisterOutgoingRecordEffectFilter(int channel, ViEEffectFilter& filter) = 0;
    virtual int DeregisterOutgoingRecordEffectFilter(int channel) = 0;
};

} // namespace qivmme
