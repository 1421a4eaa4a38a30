#pragma once

#include "rtc/mvd/core/CodecCatalog.h"
#include "rtc/mvd/stream/StreamState.h"

namespace rtc::mvd {

/// A stream's codec records, the payload types that its channel understands, and its choice of a send codec.
class StreamCodecs {
public:
    StreamCodecs(StreamState& stream, const CodecCatalog& catalog)
        : _stream(stream), _catalog(catalog), _entries(catalog.entries()) {}

    /// Fills in a bit rate of 0.
    int SetCdc(MvdCdcCfg& record);
    int GetCdc(std::string_view name, MvdCdcCfg& record) const;
    int GetSendCdc(MvdCdcCfg& record) const;
    /// A codec outside the engine, for the next SetSendPayload; empty for none.
    int SetExtCdc(std::string_view name);
    int SetSendPayload(uint32_t payloadType);

    int RedSetEnable(bool on);
    int RedSetPayload(uint8_t redPayload, uint8_t fecPayload);

    /// Gives a new channel the built-in codecs.
    void setUpChannel() const;
    /// Gives it the stream's own payload types.
    void UpdateRecvCdc() const;

private:
    void freePayloadType(const CodecEntry& taker, uint32_t wanted);
    int receiveAs(std::string_view engineCodec, uint32_t payloadType) const;
    bool engineHasRed(const char* operation);
    qivmme::VideoCodec sendCodecOf(CodecEntry& entry);
    void describeH264(MvdCdcCfg& record, qivmme::H264Settings& h264);
    void describeSvc(const MvdCdcCfg& record, qivmme::SvcSettings& svc) const;
    void applyAdaptation(bool layered) const;
    int useExternalCodec(int payloadType) const;
    void showSendCodec(const MvdCdcCfg& record, const qivmme::VideoCodec& codec);

    StreamState& _stream;
    const CodecCatalog& _catalog;
    std::vector<CodecEntry> _entries;
};

/// The provisioned key under which a closing stream leaves the rate that its peer allowed, in kbit/s.
inline constexpr std::string_view ReferenceRateKey = "video.ars.br.ref";

} // namespace rtc::mvd
