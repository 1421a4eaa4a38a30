#include "rtc/mvc/stream/StreamCodecs.h"

#include <algorithm>

namespace rtc::mvc {

using qivmme::AmrFormat;
using qivmme::AudioCodec;

namespace {

/// iLBC's rate follows from the length of its frames.
void fitIlbc(AudioCodec& codec) {
    if (codec.packetSize == 160 || codec.packetSize == 320) {
        codec.bitRate = 15200;
    } else if (codec.packetSize != 480) {
        codec.bitRate = 13300;
        codec.packetSize = 240;
    }
}

/// These are too wide for a second copy of each packet.
bool takesRedundancy(MVC_ENCODING encoding) {
    return encoding != MVC_ENCODING_PCMU && encoding != MVC_ENCODING_PCMA && encoding != MVC_ENCODING_G722 &&
           encoding != MVC_ENCODING_G7221;
}

} // namespace

StreamCodecs::StreamCodecs(StreamChannel& channel, CodecTable table, bool sendsFrames, Dependents dependents)
    : _channel(channel), _codecs(channel.engine.codec()), _table(std::move(table)), _sendsFrames(sendsFrames),
      _dependents(dependents) {
    noteSendCodec();
}

int StreamCodecs::SetCdc(const MvcCdcCfg& codec) {
    if (!hasUsablePacketTime(codec))
        return refuse("invalid packet time.");
    MvcwCdcEntry* match = nullptr;
    MvcwCdcEntry* holder = nullptr;
    for (MvcwCdcEntry& entry : _table) {
        if (entry.codec.name == codec.name)
            match = &entry;
        else if (entry.codec.payloadType == codec.payloadType)
            holder = &entry;
    }
    if (!match)
        return refuse("codec not found.");

    if (holder)
        holder->codec.payloadType = match->codec.payloadType;
    match->codec = codec;
    noteSendCodec();
    if (_channel.defers())
        return ZOS_OK;
    if (holder)
        registerWithEngine(*holder);
    registerWithEngine(*match);
    return ZOS_OK;
}

int StreamCodecs::GetCdc(const std::string& name, MvcCdcCfg& codec) const {
    const auto found =
        std::ranges::find_if(_table, [&](const MvcwCdcEntry& entry) { return entry.codec.name == name; });
    if (found == _table.end())
        return mvcLog.failure("%s codec %s not found.", __func__, name.c_str());
    codec = found->codec;
    return ZOS_OK;
}

int StreamCodecs::GetSendCdc(MvcCdcCfg& codec) const {
    const MvcwCdcEntry* entry = findByPayload(_sendPayload);
    if (!entry)
        return mvcLog.failure("%s codec payload %d not found.", __func__, _sendPayload);
    codec = entry->codec;
    return ZOS_OK;
}

int StreamCodecs::SetCdcParm(const std::string& name, uint32_t value) {
    if (name == "AMR")
        _amrOctetAligned = value != 0;
    else if (name == "AMR-WB")
        _amrWbOctetAligned = value != 0;
    else if (name == "opus")
        _opusHybrid = value != 0;
    else
        return mvcLog.failure("%s unknown %s", __func__, name.c_str());
    return ZOS_OK;
}

int StreamCodecs::GetCdcParm(std::string_view name, uint32_t& value) const {
    if (name != "g729.annexb")
        return ZOS_FAILED;
    value = 1;
    return ZOS_OK;
}

int StreamCodecs::SetCnPayload(uint32_t payloadType, int frequency) {
    constexpr int PacketMs = 30;
    if (frequency != 16000 && frequency != 32000)
        return checked(-1, "Set CN Payload");
    const int sending = _codecs.SetSendCNPayloadType(_channel.number, int(payloadType), frequency);
    const AudioCodec noise{"CN", int(payloadType), frequency, frequency * PacketMs / 1000};
    return checked(sending + _codecs.SetRecPayloadType(_channel.number, noise), "Set CN Payload");
}

int StreamCodecs::RedSetParm(std::vector<uint8_t> payloadTypes) {
    constexpr size_t MostPayloadTypes = 15;
    _redPayloads = std::move(payloadTypes);
    _redPayloads.resize(std::min(_redPayloads.size(), MostPayloadTypes));
    return ZOS_OK;
}

int StreamCodecs::SetSendPayload(uint32_t payloadType) {
    _sendPayload = payloadType;
    noteSendCodec();
    if (_channel.defers())
        return ZOS_OK;
    const MvcwCdcEntry* entry = findByPayload(payloadType);
    if (!entry)
        return mvcLog.failure("%s not supported payload<%d>.", __func__, payloadType);
    if (GetCdcEncoding(entry->codec.name) == MVC_ENCODING_RED)
        entry = entryInsideRed(payloadType);
    if (!entry || startSending(*entry) != ZOS_OK)
        return ZOS_FAILED;

    const MVC_ENCODING encoding = GetCdcEncoding(entry->codec.name);
    applyFormat(encoding);
    _dependents.protection.reapplyRed();
    _dependents.protection.reapplyNack();
    _dependents.adaptiveRate.apply(_channel, encoding);
    _dependents.processing.reapplyForNewCodec();

    _channel.text.set(row::Codec, entry->codec.name);
    _channel.text.setNumber(row::Payload, entry->codec.payloadType);
    _channel.text.setNumber(row::CodecBitRate, entry->codec.bitRate);
    _channel.text.setNumber(row::PacketLength, entry->codec.packetTime);
    return ZOS_OK;
}

/// Has RED received under its payload type, and gives the first of its options that the stream knows.
const MvcwCdcEntry* StreamCodecs::entryInsideRed(uint32_t redPayloadType) {
    auto red = findEngineCodec(_codecs, "red");
    if (!red) {
        refuse("get RED codec failed.", "SetSendPayload");
        return nullptr;
    }
    red->payloadType = int(redPayloadType);
    _codecs.SetRecPayloadType(_channel.number, *red);

    if (_redPayloads.empty())
        refuse("RED options not available.", "SetSendPayload");
    for (const uint8_t option : _redPayloads) {
        if (const MvcwCdcEntry* entry = findByPayload(option))
            return entry;
    }
    return nullptr;
}

int StreamCodecs::startSending(const MvcwCdcEntry& entry) {
    constexpr const char* Operation = "SetSendPayload";
    auto codec = engineCodecOf(_codecs, entry);
    if (!codec)
        return ZOS_FAILED;
    if (codec->name == "ILBC")
        fitIlbc(*codec);
    if (_sendsFrames)
        codec->format = "adts";
    mvcLog.info("%s name: '%s'; pacsize: %d; channels: %d; rate: %d; pltype: %d.", Operation, codec->name.c_str(),
                codec->packetSize, codec->channels, codec->bitRate, codec->payloadType);

    if (failed(_codecs.SetSendCodec(_channel.number, *codec), "set send codec.", Operation) ||
        failed(_codecs.SetRecPayloadType(_channel.number, *codec), "set rec payload type.", Operation))
        return ZOS_FAILED;
    if (!_sendsFrames)
        return ZOS_OK;
    return checked(_channel.engine.base().SetPlayoutMixedChannelStatus(_channel.number, true),
                   "set playout mixed chaannel status.", Operation);
}

void StreamCodecs::applyFormat(MVC_ENCODING encoding) {
    if (encoding == MVC_ENCODING_AMR) {
        _codecs.SetAMREncFormat(_channel.number, AmrFormat(_amrOctetAligned));
        _codecs.SetAMRDecFormat(_channel.number, AmrFormat(_amrOctetAligned));
    } else if (encoding == MVC_ENCODING_AMR_WB) {
        _codecs.SetAMRWbEncFormat(_channel.number, AmrFormat(_amrWbOctetAligned));
        _codecs.SetAMRWbDecFormat(_channel.number, AmrFormat(_amrWbOctetAligned));
    } else if (encoding == MVC_ENCODING_OPUS) {
        _codecs.SetOpusMode(_channel.number, _opusHybrid);
    }
}

int StreamCodecs::GetSendPayload(uint32_t& payloadType) const {
    AudioCodec codec;
    if (_channel.isMissing() || failed(_codecs.GetSendCodec(_channel.number, codec), "get send codec."))
        return ZOS_FAILED;
    payloadType = codec.payloadType;
    return ZOS_OK;
}

void StreamCodecs::registerAtOpen() {
    for (const MvcwCdcEntry& entry : _table) {
        if (!registerForReceiving(entry))
            mvcLog.error("%s register %s", "StrmOpen", entry.codec.name.c_str());
    }
}

void StreamCodecs::registerAtResumption() {
    for (const MvcwCdcEntry& entry : _table)
        registerWithEngine(entry, "ResumeStrm");
}

bool StreamCodecs::registerForReceiving(const MvcwCdcEntry& entry) {
    const auto codec = engineCodecOf(_codecs, entry);
    return !codec || _codecs.SetRecPayloadType(_channel.number, *codec) == 0;
}

void StreamCodecs::registerWithEngine(const MvcwCdcEntry& entry, const char* operation) {
    const MvcCdcCfg& codec = entry.codec;
    if (!registerForReceiving(entry))
        mvcLog.error("%s set receive codec of %s.", operation, codec.name.c_str());
    if (codec.name == "telephone-event" &&
        _channel.engine.dtmf().SetSendTelephoneEventPayloadType(_channel.number, uint8_t(codec.payloadType)) != 0)
        mvcLog.error("%s SetSendTelephoneEventPayloadType %d.", operation, codec.payloadType);
}

const MvcwCdcEntry* StreamCodecs::findByPayload(uint32_t payloadType) const {
    const auto found =
        std::ranges::find_if(_table, [&](const MvcwCdcEntry& entry) { return entry.codec.payloadType == payloadType; });
    return found == _table.end() ? nullptr : &*found;
}

void StreamCodecs::noteSendCodec() {
    const MvcwCdcEntry* entry = findByPayload(_sendPayload);
    _dependents.protection.setCodecTakesRedundancy(!entry || takesRedundancy(GetCdcEncoding(entry->codec.name)));
}

} // namespace rtc::mvc
