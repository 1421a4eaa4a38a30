#pragma once

#include "rtc/media/api/VoiceObservers.h"

namespace qivmme {

/// Sound files. A start replaces what was playing or recording in its place; stopping nothing succeeds.
///
/// A recording's codec decides its layout: WAV for "L16", "PCMU" and "PCMA", the storage format of RFC 4867 for "AMR"
/// and "AMR-WB", Ogg for "opus", ADTS for "AAC". Without a codec it is SoundFileFormat::Pcm16kHz.
class VoEFile {
public:
    virtual ~VoEFile() = default;

    /// It plays while the channel plays out. A `stopMs` of 0 is the file's end.
    virtual int StartPlayingFileLocally(int channel, const std::string& path, bool loop, SoundFileFormat format,
                                        float scale = 1, int startMs = 0, int stopMs = 0) = 0;
    virtual int StopPlayingFileLocally(int channel) = 0;
    /// 1 or 0, or -1 for a channel that isn't there.
    virtual int IsPlayingFileLocally(int channel) = 0;
    /// A file that has ended already is reported too.
    virtual int RegisterObserver(int channel, VoEFileObserver& observer) = 0;

    // These take AllChannels too.
    virtual int StartPlayingFileAsMicrophone(int channel, const std::string& path, bool loop, bool mixWithMicrophone,
                                             SoundFileFormat format, float scale = 1) = 0;
    virtual int StopPlayingFileAsMicrophone(int channel) = 0;
    virtual int StartRecordingPlayout(int channel, const std::string& path, const std::optional<AudioCodec>& codec) = 0;
    virtual int StopRecordingPlayout(int channel) = 0;
    /// 1 or 0, or -1 for a channel that isn't there. A recording ends by itself when its file can't be written.
    virtual int IsRecordingPlayout(int channel) = 0;
    /// Both directions, mixed.
    virtual int StartRecordingCall(int channel, const std::string& path, const std::optional<AudioCodec>& codec) = 0;
    virtual int StopRecordingCall(int channel) = 0;

    virtual int StartRecordingMicrophone(const std::string& path, const std::optional<AudioCodec>& codec) = 0;
    virtual int StartRecordingMicrophone(RecordingSink& sink) = 0;
    virtual int StopRecordingMicrophone() = 0;

    /// The channel receives the packets of an rtpdump file, at their times.
    virtual int StartPlayingRtpFile(int channel, const std::string& path) = 0;
    virtual int StopPlayingRtpFile(int channel) = 0;

    virtual int ConvertCompressedToWAV(const std::string& from, const std::string& to) = 0;
    virtual int ConvertCompressedToPCM(const std::string& from, const std::string& to) = 0;
    virtual int ConvertWAVToPCM(const std::string& from, const std::string& to) = 0;
    virtual int ConvertPCMToWAV(const std::string& from, const std::string& to) = 0;
    virtual int ConvertWAVToCompressed(const std::string& from, const std::string& to, const AudioCodec& codec) = 0;
    virtual int ConvertPCMToCompressed(const std::string& from, const std::string& to, const AudioCodec& codec) = 0;
};

} // namespace qivmme
