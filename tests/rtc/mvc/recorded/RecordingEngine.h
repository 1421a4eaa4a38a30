#pragma once

#include "rtc/media/api/VoiceEngine.h"
#include "rtc/media/audio/codecs/Codecs.h"

#include <algorithm>
#include <set>
#include <sstream>
#include <stdexcept>
#include <vector>

namespace qivmme {

/// A voice engine that only writes down what it is told, as in "SetNsStatus(1,5)", for the places where the order of
/// calls is the behaviour. Questions are not written down.
class RecordingEngine : public VoiceEngine,
                        VoEBase,
                        VoENetwork,
                        VoECodec,
                        VoERTP_RTCP,
                        VoEVolumeControl,
                        VoEAudioProcessing,
                        VoEFile,
                        VoEHardware,
                        VoEDtmf,
                        VoEEncryption {
public:
    std::vector<std::string> calls;
    /// The names of the calls that fail.
    std::set<std::string> refused;
    VoiceEngineObserver* observer = nullptr;

    // What it answers.
    std::vector<std::string> codecNames{"PCMU", "PCMA", "AAC", "opus", "AMR", "telephone-event", "red"};
    VoiceRtcpStatistics sentReport;
    VoiceRtcpStatistics receivedReport;
    VoiceDataCounters counters;
    unsigned maxVolume = 255;

    VoEBase& base() override { return *this; }
    VoENetwork& network() override { return *this; }
    VoECodec& codec() override { return *this; }
    VoERTP_RTCP& rtpRtcp() override { return *this; }
    VoEVolumeControl& volumeControl() override { return *this; }
    VoEAudioProcessing& audioProcessing() override { return *this; }
    VoEFile& file() override { return *this; }
    VoEHardware& hardware() override { return *this; }
    VoEDtmf& dtmf() override { return *this; }
    VoEEncryption& encryption() override { return *this; }
    VoEVideoSync& videoSync() override { throw std::logic_error("for video"); }
    VoEExternalMedia& externalMedia() override { throw std::logic_error("for video"); }
    VoENetEqStats& netEqStats() override { throw std::logic_error("for benchmarks"); }

private:
    int answer(const char* name) const { return refused.contains(name) ? -1 : 0; }

    template <class Value>
    int answer(const char* name, Value& output, const Value& value) const {
        output = value;
        return answer(name);
    }

    template <class... Arguments>
    int record(const char* name, const Arguments&... arguments) {
        std::ostringstream call;
        [[maybe_unused]] const char* separator = "";
        call << name << "(";
        ((call << separator << shown(arguments), separator = ","), ...);
        calls.push_back(call.str() + ")");
        return answer(name);
    }

    static double shown(auto number) { return double(number); }
    static int shown(const AgcConfig& config) { return config.targetLevel; }
    static std::string shown(const AudioCodec& codec) { return codec.name + "/" + std::to_string(codec.payloadType); }

    int _channels = 0;
    bool _fec = false;
    AudioCodec _sendCodec;

    int CreateChannel() override { return record(__func__) == 0 ? _channels++ : -1; }
    int RegisterVoiceEngineObserver(VoiceEngineObserver& given) override { return answer(__func__, observer, &given); }
    int NumOfCodecs() override { return int(codecNames.size()); }
    int GetCodec(int index, AudioCodec& codec) override {
        const auto& known = audio::listedCodecs();
        const auto found = std::ranges::find(known, codecNames[index], &AudioCodec::name);
        return answer(__func__, codec, found != known.end() ? *found : AudioCodec{codecNames[index]});
    }
    int GetSendCodec(int, AudioCodec& codec) override { return answer(__func__, codec, _sendCodec); }
    int GetRecCodec(int, AudioCodec& codec) override { return answer(__func__, codec, _sendCodec); }
    int SetSendCodec(int channel, const AudioCodec& codec) override {
        _sendCodec = codec;
        return record(__func__, channel, codec, codec.packetSize, codec.bitRate);
    }
    int GetCodecRateAndFrameLength(int, int& bitRate, int& packetMs) override {
        packetMs = _sendCodec.packetSize * 1000 / _sendCodec.sampleRate;
        return answer(__func__, bitRate, _sendCodec.bitRate);
    }
    int SetFECStatus(int channel, FecMode mode, int type) override {
        _fec = mode != FecMode::Off;
        return record(__func__, channel, mode, type);
    }
    int GetFECStatus(int, bool& on) override { return answer(__func__, on, _fec); }
    int GetSentRTCPStatistics(int, VoiceRtcpStatistics& out) override { return answer(__func__, out, sentReport); }
    int GetReceivedRTCPStatistics(int, VoiceRtcpStatistics& out) override {
        return answer(__func__, out, receivedReport);
    }
    int GetRTCPStatistics(int, VoiceDataCounters& out) override { return answer(__func__, out, counters); }
    int TotalDataCounters(int, VoiceDataCounters& out) override { return answer(__func__, out, counters); }
    int MaxSpeakerVolume(unsigned& volume) override { return answer(__func__, volume, maxVolume); }
    int GetEcDelayMetrics(int& medianMs, int&) override { return answer(__func__, medianMs, 120); }

    int Init() override { return record(__func__); }
    int Terminate() override { return record(__func__); }
    int DeleteChannel(int a) override { return record(__func__, a); }
    int StartReceive(int a) override { return record(__func__, a); }
    int StopListen(int a) override { return record(__func__, a); }
    int StartPlayout(int a) override { return record(__func__, a); }
    int StopPlayout(int a) override { return record(__func__, a); }
    int StartSend(int a) override { return record(__func__, a); }
    int StopSend(int a) override { return record(__func__, a); }
    int SetPlayoutMixedChannelStatus(int a, bool b) override { return record(__func__, a, b); }
    int SetLocalReceiver(int a, uint16_t b, uint16_t c, const std::string&) override {
        return record(__func__, a, b, c);
    }
    int SetSendDestination(int a, uint16_t b, const std::string&, std::optional<uint16_t>) override {
        return record(__func__, a, b);
    }
    int SetJitterBuffer(int a, int b, int c) override { return record(__func__, a, b, c); }
    int GetJitterBuffer(int, int&, int&) override { return answer(__func__); }
    int LastError() override { return answer(__func__); }

    int SetExternalTransport(int a, Transport&, VoEFrameTransport*) override { return record(__func__, a); }
    int DeRegisterExternalTransport(int a) override { return record(__func__, a); }
    int ReceivedRTPPacket(int a, rtc::ByteSpan) override { return record(__func__, a); }
    int SetPacketTimeoutNotification(int a, bool b, int c, int d) override { return record(__func__, a, b, c, d); }
    int SetSendTOS(int a, int b) override { return record(__func__, a, b); }
    int GetSendTOS(int, int&) override { return answer(__func__); }
    int SetLimit(int a, const LinkLimits&) override { return record(__func__, a); }
    int SendUDPPacket(int a, rtc::ByteSpan, size_t&, bool b, uint16_t c, const std::string&) override {
        return record(__func__, a, b, c);
    }

    int SetRecPayloadType(int a, const AudioCodec& b) override { return record(__func__, a, b); }
    int SetVADStatus(int a, bool b) override { return record(__func__, a, b); }
    int SetSendCNPayloadType(int a, int b, int c) override { return record(__func__, a, b, c); }
    int SetOpusMode(int a, bool b) override { return record(__func__, a, b); }
    int SetAMREncFormat(int a, AmrFormat b) override { return record(__func__, a, b); }
    int SetAMRDecFormat(int a, AmrFormat b) override { return record(__func__, a, b); }
    int SetAMRWbEncFormat(int a, AmrFormat b) override { return record(__func__, a, b); }
    int SetAMRWbDecFormat(int a, AmrFormat b) override { return record(__func__, a, b); }
    int SetAudioArs(int a, bool b, bool c) override { return record(__func__, a, b, c); }
    int SetAudioArsParams(int a, int b, int c) override { return record(__func__, a, b, c); }

    int RegisterRTCPObserver(int a, VoERTCPObserver&) override { return record(__func__, a); }
    int DeRegisterRTCPObserver(int a) override { return record(__func__, a); }
    int SendApplicationDefinedRTCPPacket(int a, uint8_t b, uint32_t c, rtc::ByteSpan) override {
        return record(__func__, a, b, c);
    }
    int SetRTPAudioLevelIndicationStatus(int a, bool b, int c, bool d) override { return record(__func__, a, b, c, d); }
    int SetNACKFECStatus(int a, bool b) override { return record(__func__, a, b); }
    int EnableRtcpMux(int a, bool b) override { return record(__func__, a, b); }
    int SetRTPKeepaliveStatus(int a, bool b, int c, int d) override { return record(__func__, a, b, c, d); }
    int StartRTPDump(int a, const std::string&, RtpDirection b) override { return record(__func__, a, b); }
    int StopRTPDump(int a, RtpDirection b) override { return record(__func__, a, b); }

    int SetInputMute(int a, bool b) override { return record(__func__, a, b); }
    int SetOutputMute(int a, bool b) override { return record(__func__, a, b); }
    int GetOutputMute(int, bool&) override { return answer(__func__); }
    int GetSystemInputMute(bool&) override { return answer(__func__); }
    int GetSystemOutputMute(bool&) override { return answer(__func__); }
    int GetSpeechOutputLevelFullRange(int, unsigned&) override { return answer(__func__); }
    int GetSpeechInputLevelFullRange(unsigned&) override { return answer(__func__); }
    int SetChannelOutputVolumeScaling(int a, float b) override { return record(__func__, a, b); }
    int GetChannelOutputVolumeScaling(int, float&) override { return answer(__func__); }
    int SetChannelInputVolumeScaling(int a, float b) override { return record(__func__, a, b); }
    int GetChannelInputVolumeScaling(int, float&) override { return answer(__func__); }
    int SetSpeakerVolume(unsigned a) override { return record(__func__, a); }
    int GetSpeakerVolume(unsigned&) override { return answer(__func__); }
    int GetMicVolume(unsigned&) override { return answer(__func__); }

    int SetEcStatus(bool a, EcMode b) override { return record(__func__, a, b); }
    int SetEcInitSuppMode(int a) override { return record(__func__, a); }
    int SetDelayOffsetMs(int a) override { return record(__func__, a); }
    int SetNsStatus(bool a, NsLevel b) override { return record(__func__, a, b); }
    int GetNsStatus(bool&, NsLevel&) override { return answer(__func__); }
    int SetAgcStatus(bool a, AgcMode b) override { return record(__func__, a, b); }
    int SetAgcConfig(const AgcConfig& a) override { return record(__func__, a); }
    int GetAgcConfig(AgcConfig&) override { return answer(__func__); }
    int SetRxNsStatus(int a, bool b, NsLevel c) override { return record(__func__, a, b, c); }
    int SetRxAgcStatus(int a, bool b, AgcMode c) override { return record(__func__, a, b, c); }
    int SetRxAgcConfig(int a, const AgcConfig& b) override { return record(__func__, a, b); }
    int GetRxAgcConfig(int, AgcConfig&) override { return answer(__func__); }
    int SetConfStatus(int a, bool b) override { return record(__func__, a, b); }
    int GetConfStatus(int, bool&) override { return answer(__func__); }
    int StartAecRecording(RecordingSink&) override { return record(__func__); }
    int StopAecRecording() override { return record(__func__); }

    int StartPlayingFileLocally(int a, const std::string&, bool b, SoundFileFormat c, float d, int e, int f) override {
        return record(__func__, a, b, c, d, e, f);
    }
    int StopPlayingFileLocally(int a) override { return record(__func__, a); }
    int IsPlayingFileLocally(int) override { return answer(__func__); }
    int IsRecordingPlayout(int) override { return 1; }
    int RegisterObserver(int a, VoEFileObserver&) override { return record(__func__, a); }
    int StartPlayingFileAsMicrophone(int a, const std::string&, bool b, bool c, SoundFileFormat d, float e) override {
        return record(__func__, a, b, c, d, e);
    }
    int StopPlayingFileAsMicrophone(int a) override { return record(__func__, a); }
    int StartRecordingPlayout(int a, const std::string&, const std::optional<AudioCodec>&) override {
        return record(__func__, a);
    }
    int StopRecordingPlayout(int a) override { return record(__func__, a); }
    int StartRecordingCall(int a, const std::string&, const std::optional<AudioCodec>&) override {
        return record(__func__, a);
    }
    int StopRecordingCall(int a) override { return record(__func__, a); }
    int StartRecordingMicrophone(const std::string&, const std::optional<AudioCodec>&) override {
        return record(__func__);
    }
    int StartRecordingMicrophone(RecordingSink&) override { return record(__func__); }
    int StopRecordingMicrophone() override { return record(__func__); }
    int StartPlayingRtpFile(int a, const std::string&) override { return record(__func__, a); }
    int StopPlayingRtpFile(int a) override { return record(__func__, a); }
    int ConvertCompressedToWAV(const std::string&, const std::string&) override { return record(__func__); }
    int ConvertCompressedToPCM(const std::string&, const std::string&) override { return record(__func__); }
    int ConvertWAVToPCM(const std::string&, const std::string&) override { return record(__func__); }
    int ConvertPCMToWAV(const std::string&, const std::string&) override { return record(__func__); }
    int ConvertWAVToCompressed(const std::string&, const std::string&, const AudioCodec& a) override {
        return record(__func__, a);
    }
    int ConvertPCMToCompressed(const std::string&, const std::string&, const AudioCodec& a) override {
        return record(__func__, a);
    }

    int RegisterObserver(VoEDeviceObserver&) override { return record(__func__); }
    int GetNumOfRecordingDevices(int&) override { return answer(__func__); }
    int GetNumOfPlayoutDevices(int&) override { return answer(__func__); }
    int GetRecordingDeviceName(int, SoundDeviceName&) override { return answer(__func__); }
    int GetPlayoutDeviceName(int, SoundDeviceName&) override { return answer(__func__); }
    int GetCurrentRecordingDevice(SoundDeviceName&) override { return answer(__func__); }
    int GetCurrentPlayoutDevice(SoundDeviceName&) override { return answer(__func__); }
    int SetRecordingDevice(int a) override { return record(__func__, a); }
    int SetPlayoutDevice(int a) override { return record(__func__, a); }
    int EnableBuiltInAEC(bool a) override { return record(__func__, a); }
    int SetAGC(bool a) override { return record(__func__, a); }
    int SetLoudspeakerStatus(bool a) override { return record(__func__, a); }
    int GetLoudspeakerStatus(bool&) override { return answer(__func__); }

    int SetSendTelephoneEventPayloadType(int a, uint8_t b) override { return record(__func__, a, b); }
    int SendTelephoneEvent(int a, int b, bool c, int d, int e) override { return record(__func__, a, b, c, d, e); }
    int StartPlayingDtmfTone(int a, int b) override { return record(__func__, a, b); }
    int StopPlayingDtmfTone() override { return record(__func__); }

    int RegisterExternalEncryption(int a, Encryption&) override { return record(__func__, a); }
    int DeRegisterExternalEncryption(int a) override { return record(__func__, a); }
};

} // namespace qivmme
