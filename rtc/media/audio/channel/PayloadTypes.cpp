#include "rtc/media/audio/channel/PayloadTypes.h"

#include "rtc/media/audio/codecs/Dtmf.h"
#include "rtc/media/rtp/RtpPacket.h"

namespace qivmme::audio {

PayloadTypes::PayloadTypes() {
    for (const AudioCodec& codec : listedCodecs())
        add(codec);
}

bool PayloadTypes::add(const AudioCodec& codec) {
    const std::optional<CodecKind> kind = kindOf(codec);
    if (!kind || !rtp::isPayloadType(codec.payloadType))
        return false;
    // These two have a type for each rate.
    const bool byRate = kind == CodecKind::L16 || kind == CodecKind::ComfortNoise;
    Entry added{codec, *kind};
    for (auto held = _entries.begin(); held != _entries.end(); ++held) {
        if (held->second.kind == kind && (!byRate || held->second.codec.sampleRate == codec.sampleRate)) {
            added.decoder = held->second.decoder;
            _entries.erase(held);
            break;
        }
    }
    _entries.insert_or_assign(codec.payloadType, std::move(added));
    return true;
}

void PayloadTypes::setAmrFormat(CodecKind kind, AmrFormat format) {
    _amrFormats[kind] = format;
    for (auto& [type, entry] : _entries)
        if (entry.kind == kind)
            entry.decoder.reset();
}

const PayloadTypes::Entry* PayloadTypes::find(uint8_t type) {
    const auto found = _entries.find(type);
    if (found == _entries.end())
        return nullptr;
    Entry& entry = found->second;
    if (!entry.decoder && entry.kind == CodecKind::TelephoneEvent)
        entry.decoder = makeTelephoneEventDecoder();
    else if (!entry.decoder)
        entry.decoder =
            makeDecoder(entry.codec, _amrFormats.emplace(entry.kind, AmrFormat::OctetAligned).first->second);
    return &entry;
}

} // namespace qivmme::audio
