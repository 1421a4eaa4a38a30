#pragma once

#include <cstdint>

namespace qivmme {

class VoEDtmf {
public:
    virtual ~VoEDtmf() = default;

    virtual int SetSendTelephoneEventPayloadType(int channel, uint8_t payloadType) = 0;
    /// Out of band (RFC 4733) any event up to 255, else the tone of a key, 0 to 15. The channel must be sending.
    virtual int SendTelephoneEvent(int channel, int event, bool outOfBand, int lengthMs, int attenuationDb) = 0;

    /// Plays a key's tone on the speaker until it is stopped.
    virtual int StartPlayingDtmfTone(int key, int attenuationDb) = 0;
    virtual int StopPlayingDtmfTone() = 0;
};

} // namespace qivmme
