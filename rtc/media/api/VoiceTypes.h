#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace qivmme {

/// Where a call says so, this channel stands for all of them or for the engine as a whole. Other calls refuse it.
constexpr int AllChannels = -1;

/// One of those that VoECodec lists, or a variant of it.
struct AudioCodec {
    std::string name;
    int payloadType = -1;
    int sampleRate = 0; ///< of the sound; some codecs have another RTP clock
    int packetSize = 0; ///< in samples
    int channels = 1;
    int bitRate = 0;
    std::string format = {}; ///< "adts" makes an AAC channel hand over bare frames in place of RTP packets

    bool operator==(const AudioCodec&) const = default;
};

/// What VoEBase::LastError gives. A call that fails answers -1.
enum class VoiceError {
    None = 0,
    NoThread = 8001, ///< the system had none for it
    InvalidChannel = 8002,
    NotSupported = 8003,
    InvalidArgument = 8005,
    InvalidCodec = 8007,
    InvalidState = 8019,
    NotInitialised = 8026,
    NoData = 8040,
    BadPacket = 8044,
    SocketError = 9004,
    BadFile = 10016,
    DeviceError = 10001,
};

/// What a VoiceEngineObserver is told.
enum class VoiceEvent {
    RtpTimedOut = 8035,
    FirstPacket = 8081, ///< also when the sender's SSRC changes
    PacketsAgain = 8082,
    RtcpTimedOut = 8113,
    PlayoutDeviceFailed = 10019,   ///< with channel -1
    RecordingDeviceFailed = 10020, ///< with channel -1
};

enum class AmrFormat { BandwidthEfficient = 0, OctetAligned = 1 };

/// One canceller serves all modes.
enum class EcMode { Unchanged = 0, Normal = 3, AdaptiveFde = 5, AdaptiveSde = 6, Aes = 7, Fraunhofer = 8 };
enum class NsLevel { Unchanged = 0, Low = 3, Mid = 4, High = 5, VeryHigh = 6 };
/// Analog works as Digital does: the system's mixer is the user's.
enum class AgcMode { Unchanged = 0, Analog = 2, Digital = 3, Fixed = 4 };

struct AgcConfig {
    int targetLevel = 3;     ///< of speech peaks, in dB below full scale: 0 to 31
    int compressionGain = 9; ///< in dB: the gain of the Fixed mode, and the most that the others add
};

enum class FecMode { Off = 0, WithVideo = 1, WithoutVideo = 2 };

enum class SoundFileFormat {
    Wav = 1,
    Compressed = 2, ///< AMR, AMR-WB, iLBC or Ogg Opus, told from the file's header
    Pcm16kHz = 7,   ///< 16-bit little-endian mono, without a header
};

enum class RtpDirection { Received = 0, Sent = 1 };

/// How one direction of a voice channel fares.
struct VoiceRtcpStatistics {
    uint16_t fractionLost = 0; ///< lately, in 256ths
    uint32_t cumulativeLost = 0;
    uint32_t lossPercent = 0; ///< the same in hundredths
    uint32_t extendedHighestSequence = 0;
    uint32_t jitterMs = 0;
    int rttMs = -1; ///< -1 when unknown
};

/// The bytes are those of the payloads.
struct VoiceDataCounters {
    uint32_t bytesSent = 0;
    uint32_t packetsSent = 0;
    uint32_t bytesReceived = 0;
    uint32_t packetsReceived = 0;
};

struct SoundDeviceName {
    std::string name;
    std::string uniqueId;
};

} // namespace qivmme
