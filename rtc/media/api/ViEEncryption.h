#pragma once

#include "rtc/media/api/Transport.h"

namespace qivmme {

class ViEEncryption {
public:
    virtual ~ViEEncryption() = default;

    /// Every RTP and RTCP packet of the channel passes through `encryption`, in both directions.
    virtual int RegisterExternalEncryption(int channel, Encryption& encryption) = 0;
    virtual int DeregisterExternalEncryption(int channel) = 0;
};

} // namespace qivmme
