#include "rtc/src/client/rtmp/FlvPacker.h"

#include "rtc/src/client/base/RoomLog.h"
#include "rtc/src/toolbox/Bits.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <bit>
#include <utility>

using rtc::Bytes, rtc::ByteSpan, rtc::ByteWriter;

namespace vyx {
namespace {

enum NalType { IdrSlice = 5, Sps = 7, Pps = 8 };
constexpr size_t MaxParameterSet = 50;

// The first two bytes of a message: the codec with the kind of frame, and whether a sequence header or data follows.
constexpr uint8_t AvcKeyFrame = 0x17;
constexpr uint8_t AvcInterFrame = 0x27;
constexpr uint8_t AacMono = 0xae;
constexpr uint8_t SequenceHeader = 0;
constexpr uint8_t CodedData = 1;

constexpr size_t AdtsHeaderSize = 7;
constexpr uint32_t SamplingIndex32k = 5;

enum AmfType : uint8_t { AmfNumber = 0, AmfBoolean = 1, AmfString = 2, AmfObject = 3, AmfObjectEnd = 9 };

bool refuse(const char* condition, int line = __builtin_LINE()) {
    log(LogFatal, "%s:%d %s", __FILE__, line, condition);
    return false;
}

} // namespace

void FlvPacker::addMetadata(const PushMetadata& metadata) {
    Bytes body;
    ByteWriter out(body);
    const auto name = [&](std::string_view text) { return out.u16(text.size()).text(text); };
    const auto string = [&](std::string_view text) {
        out.u8(AmfString);
        name(text);
    };
    const auto number = [&](std::string_view key, double value) {
        name(key).u8(AmfNumber).u64(std::bit_cast<uint64_t>(value));
    };
    const auto text = [&](std::string_view key, std::string_view value) {
        name(key);
        string(value);
    };

    string("@setDataFrame");
    string("onMetaData");
    out.u8(AmfObject);
    number("duration", 0);
    number("fileSize", 0);
    number("width", metadata.width);
    number("height", metadata.height);
    text("videocodecid", "avc1");
    number("videodatarate", metadata.videoKbps);
    number("framerate", metadata.frameRate);
    text("audiocodecid", "mp4a");
    number("audiodatarate", metadata.audioKbps);
    number("audiosamplerate", metadata.audioSampleRate);
    number("audiosamplesize", metadata.audioSampleSize);
    number("audiochannels", metadata.audioChannels);
    name("stereo").u8(AmfBoolean).u8(1);
    text("encoder", "Senthravil V1");
    name("").u8(AmfObjectEnd);
    _sink({FlvMessage::Kind::Metadata, 0, std::move(body)});
}

bool FlvPacker::addH264(ByteSpan unit, uint32_t timestampMs, bool endOfFrame) {
    if (unit.empty())
        return false;
    const int type = unit[0] & 0x1f;
    if (type == Sps || type == Pps) {
        if (unit.size() > MaxParameterSet)
            return refuse(type == Sps ? "size<=MAX_SPS_SIZE && \"size<=MAX_SPS_SIZE\""
                                      : "size<=MAX_PPS_SIZE && \"size<=MAX_PPS_SIZE\"");
        (type == Sps ? _sps : _pps).assign(unit.begin(), unit.end());
        return true;
    }
    // The sequence header repeats the three bytes of profile and level from the SPS.
    if (type == IdrSlice && _sps.size() >= 4 && !_pps.empty())
        addAvcSequenceHeader(timestampMs);

    ByteWriter out(_frame);
    if (_frame.empty())
        out.u8(type == IdrSlice ? AvcKeyFrame : AvcInterFrame).u8(CodedData).u24(0);
    out.u32(unit.size()).bytes(unit);
    if (endOfFrame)
        _sink({FlvMessage::Kind::Video, timestampMs, std::exchange(_frame, {})});
    return true;
}

void FlvPacker::addAvcSequenceHeader(uint32_t timestampMs) {
    const Bytes sps = std::exchange(_sps, {}), pps = std::exchange(_pps, {});
    Bytes body;
    ByteWriter out(body);
    out.u8(AvcKeyFrame).u8(SequenceHeader).u24(0);
    // Version 1; profile and level; lengths of four bytes; one SPS; one PPS.
    out.u8(1).bytes(ByteSpan(sps).subspan(1, 3)).u8(0xff);
    out.u8(0xe1).u16(sps.size()).bytes(sps);
    out.u8(1).u16(pps.size()).bytes(pps);
    _sink({FlvMessage::Kind::Video, timestampMs, std::move(body)});
}

bool FlvPacker::addAac(ByteSpan frame, uint32_t timestampMs) {
    if (frame.size() < AdtsHeaderSize)
        return false;
    if (!_hasAacHeader) {
        rtc::BitReader adts(frame.subspan(2));
        const uint32_t profile = adts.bits(2), samplingIndex = adts.bits(4);
        adts.skip(1);
        if (samplingIndex != SamplingIndex32k)
            return refuse("sample_rate == 5");
        Bytes header{AacMono, SequenceHeader};
        rtc::BitWriter(header).bits(profile + 1, 5).bits(samplingIndex, 4).bits(adts.bits(3), 4);
        _sink({FlvMessage::Kind::AudioHeader, timestampMs, std::move(header)});
        _hasAacHeader = true;
    }
    Bytes body;
    ByteWriter(body).u8(AacMono).u8(CodedData).bytes(frame.subspan(AdtsHeaderSize));
    _sink({FlvMessage::Kind::Audio, timestampMs, std::move(body)});
    return true;
}

} // namespace vyx
