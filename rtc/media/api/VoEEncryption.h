#pragma once

#include "rtc/media/api/Transport.h"

namespace qivmme {

class VoEEncryption {
public:
    virtual ~VoEEncryption() = default;

    /// Every RTP and RTCP packet of the channel passes through `encryption`, in both directions.
    virtual int RegisterExternalEncryption(int channel, Encryption& encryption) = 0;
    virtual int DeRegisterExternalEncryption(int channel) = 0;
};

} // namespace qivmme
