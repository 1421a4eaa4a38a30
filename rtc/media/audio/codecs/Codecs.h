#pragma once

#include "rtc/media/audio/codecs/Codec.h"
#include "rtc/media/sound/SoundFile.h"

#include <memory>

namespace qivmme::audio {

/// All that the engine knows of a codec. A new one takes a row in Codecs.cpp and a maker for each of its halves.
struct KnownCodec {
    enum class Content { Speech, Noise, Keys, Redundancy };

    struct Record {
        int payloadType = 0;
        int sampleRate = 0;
        int packetSize = 0;
        int bitRate = 0;
    };

    std::string_view name{};
    /// As the engine lists it; once for each sample rate that has a payload type of its own.
    std::vector<Record> records{};
    Content content = Content::Speech;
    /// Of the sound; empty when any will do.
    std::vector<int> sampleRates{};
    /// Of RTP; 0 when it is the sound's.
    int clockRate = 0;
    /// How many a session description may speak of. Only one is ever sent.
    int maxChannels = 1;

    /// A packet holds whole frames, or it has this other length.
    int frameMs = 10;
    int shortPacketMs = 0;
    /// Whether a packet holds one frame, whatever length is asked for.
    bool hasFixedPackets = false;
    /// 0 where a packet's size depends on the bit rate.
    int bytesPerSample = 0;
    /// Whether each packet may have another bit rate.
    bool changesBitRate = false;
    /// What AudioCodec::format calls its bare frames, if it can do without packets.
    std::string_view bareFormat{};

    // Null for a half that there is none of.
    std::unique_ptr<Encoder> (*makeEncoder)(const AudioCodec& codec) = nullptr;
    std::unique_ptr<Decoder> (*makeDecoder)(const AudioCodec& codec, AmrFormat amrFormat) = nullptr;
    /// For recordings. Null when no file has such sound.
    std::unique_ptr<SoundWriter> (*makeWriter)(OutputFile file, const AudioCodec& codec) = nullptr;
};

/// The codecs that the engine lists, with their default payload types.
const std::vector<AudioCodec>& listedCodecs();

/// Null for an unknown name, and for a sample rate that the codec doesn't have.
const KnownCodec* findCodec(const AudioCodec& codec);

// These two are for a codec that is known.
int rtpClockRate(const AudioCodec& codec);
/// The length of its packets at the engine's rate.
int packetSamples(const AudioCodec& codec);

/// Whether it can be sent in packets of that length.
bool takesPackets(const AudioCodec& codec, int samples);
/// Null for what is no speech codec, or has a packet length or a number of channels that we can't send.
std::unique_ptr<Encoder> makeEncoder(const AudioCodec& codec);
/// Null for AAC and for RED.
std::unique_ptr<Decoder> makeDecoder(const AudioCodec& codec, AmrFormat amrFormat);

} // namespace qivmme::audio
