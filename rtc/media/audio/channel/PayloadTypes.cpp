#include "rtc/media/audio/channel/PayloadTypes.h"

#include "rtc/media/rtp/RtpPacket.h"

namespace qivmme::audio {

PayloadTypes::PayloadTypes() {
    for (const AudioCodec& codec : listedCodecs())
        add(codec);
}

bool PayloadTypes::add(const AudioCodec& codec) {
    const KnownCodec* const known = findCodec(codec);
    if (!known || !rtp::isPayloadType(codec.payloadType))
        return false;
    const bool byRate = known->records.size() > 1 || known->content == KnownCodec::Content::Noise;
    Entry added{codec, known};
    for (auto held = _entries.begin(); held != _entries.end(); ++held) {
        if (held->second.known == known && (!byRate || held->second.codec.sampleRate == codec.sampleRate)) {
            added.decoder = held->second.decoder;
            _entries.erase(held);
            break;
        }
    }
    _entries.insert_or_assign(codec.payloadType, std::move(added));
    return true;
}

void PayloadTypes::setAmrFormat(const std::string& name, AmrFormat format) {
    _amrFormats[name] = format;
    for (auto& [type, entry] : _entries)
        if (entry.known->name == name)
            entry.decoder.reset();
}

const PayloadTypes::Entry* PayloadTypes::find(uint8_t type) {
    const auto found = _entries.find(type);
    if (found == _entries.end())
        return nullptr;
    Entry& entry = found->second;
    if (!entry.decoder)
        entry.decoder = makeDecoder(
            entry.codec, _amrFormats.emplace(std::string(entry.known->name), AmrFormat::OctetAligned).first->second);
    return &entry;
}

} // namespace qivmme::audio
