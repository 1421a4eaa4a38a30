#pragma once

#include <string_view>

namespace qivmme {

/// Codecs outside the engine, chosen by name. There is none on this platform, so registering fails.
class ViEExternalCodec {
public:
    virtual ~ViEExternalCodec() = default;

    virtual int RegisterExternalSendCodec(int channel, int payloadType, std::string_view name) = 0;
    virtual int DeRegisterExternalSendCodec(int channel, int payloadType) = 0;
    virtual int RegisterExternalReceiveCodec(int channel, int payloadType, std::string_view name) = 0;
    virtual int DeRegisterExternalReceiveCodec(int channel, int payloadType) = 0;
};

} // namespace qivmme
