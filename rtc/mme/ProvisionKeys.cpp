#include "rtc/mme/ProvisionKeys.h"

namespace rtc::mme {
namespace {

IniRows joined(IniRows first, const IniRows& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

/// What a model offers in a negotiation: the size that it receives, the pixels that it sends, and one frame rate.
IniRows negotiation(const char* width, const char* height, const char* sendSize, const char* frameRate) {
    return {{"nego.recv.width", width},
            {"nego.recv.height", height},
            {"nego.recv.fr", frameRate},
            {"nego.send.size", sendSize},
            {"nego.send.fr", frameRate}};
}

} // namespace

IniRows generalRows() {
    return {
        {"audio.codec", "opus", "Default codec used, available value are PCMU, PCMA, G729, iLBC, AMR"},
        {"audio.spk", "1", "1 for using speaker by default, 0 for otherwise"},
        {"audio.spk.scale", "0", "Speaker volume scaling value in dB, form (-10) to (10), 0 for no scaling."},
        {"audio.aec.enable", "On", "AEC enable selection, available values are On, Off."},
        {"audio.aec.mode", "OS", "AEC mode selection, available values are Normal, OS,AES, Adaptive-Fde,Adaptive-Sde."},
        {"audio.aec.delay", "0", "AEC delay in ms, if set as positive number, sde/normal aec will use it"},
        {"audio.anr.enable", "Off", "ANR enable of nearend selection, available values are On, Off"},
        {"audio.anr.mode", "Low", "ANR mode of nearend selection, available values are Low, Mid, High, VeryHigh"},
        {"audio.rx_anr.enable", "Off", "ANR enable of farend selection, available values are On, Off"},
        {"audio.rx_anr.mode", "Low", "ANR mode of farend selection, available values are Low, Mid, High, VeryHigh"},
        {"audio.agc.enable", "On", "AGC enable of nearend, available values are On, Off."},
        {"audio.agc.mode", "Fixed", "AGC mode of nearend, available values are Analog, OS, Digital, Fixed."},
        {"audio.agc.target", "3", "Target volume of nearend AGC in -dBov."},
        {"audio.rx_agc.enable", "Off", "AGC enable of farend, available values are On, Off"},
        {"audio.rx_agc.mode", "Fixed", "AGC mode of farend, available values are Fixed, Adaptive."},
        {"audio.rx_agc.target", "3", "Target volume of farend AGC in -dBov."},
        {"audio.vad.enable", "Off", "VAD enable selection, available values are On, Off"},
        {"audio.vad.mode", "Normal", "VAD mode selection, available values are Normal, Low, Mid, High"},
        {"audio.aes.param", "0", "AES"},
        {"audio.rtcp", "1", "1 to enable RTCP in audio stream, 0 to disable."},
        {"audio.rtcp.mux", "1", "1 to enable RTCP multiplexing RTP port, 0 to disable."},
        {"audio.red", "1", "1 to enable RED, 0 to disable."},
        {"audio.nack", "1", "1 to enable NACK, 0 to disable."},
        {"video.codec", "H264-SVC", "Default codec used, available value are VP8, H264"},
        {"video.ars", "1",
         "1 to enable auto bitrate selection, 0 to disable. Also, you must set following 4 parameters with minimum and "
         "maximum bitrate in bps, minimum and maximum frame rate in fps."},
        {"video.ars.br.min", "0"},
        {"video.ars.br.max", "2000000"},
        {"video.ars.br.ref", "150"},
        {"video.ars.br.start", "0"},
        {"video.ars.fr.min", "1"},
        {"video.ars.fr.max", "30"},
        {"video.ars.resize", "1", "1 to enable frame size control, 0 to disable."},
        {"video.ars.cpu.ctrl", "0", "1 to enable CPU load control, 0 to disable."},
        {"video.ars.cpu.ctrl.target", "80", "The target CPU consumption in percenage of CPU load control."},
        {"video.ars.fr.ctrl", "1", "1 to enable frame rate control, 0 to disable."},
        {"video.ars.mode", "Clear", "Clear to prefer spatial quality, Fluent to prefer temporal quality."},
        {"video.ars.bem", "1", "1 to enable bandwidth efficient mode, 0 to disable."},
        {"video.color.enhancement", "0", "1 to enable color enhancement, 0 to disable."},
        {"video.bright.enhancement", "0", "1 to enable brightness enhancement, 0 to disable."},
        {"video.contrast.enhancement", "0", "1 to enable contrast enhancement, 0 to disable."},
        {"video.red", "1", "1 to enable FEC/RED, 0 to disable."},
        {"video.nack", "1", "1 to enable NACK, 0 to disable."},
        {"video.nack.low.rtt", "100",
         "low rtt threshold value for hybrid protection when nack and fec are both enabled."},
        {"video.nack.high.rtt", "800",
         "high rtt threshold value for hybrid protection when nack and fec are both enabled."},
        {"video.fir", "1", "1 to enable full intra rquest mode, 0 to disable."},
        {"video.tmmbr", "1", "1 to enable TMMBR, 0 to disable."},
        {"video.key.interval", "0", "Keyframe interval in milliseconds."},
        {"video.key.repeat", "0", "Keyframe repeat count at starting."},
        {"video.rtcp", "1", "1 to enable RTCP in video stream, 0 to disable."},
        {"video.rtcp.mux", "1", "1 to enable RTCP multiplexing RTP port, 0 to disable."},
        {"video.cam.angle", "0", "Camera rotation angle in degrees, available values are 0, 90, 180, 270."},
        {"video.error.conceal", "0", "1 to enable error conceal, 0 to disable."},
        {"video.ref.pic.sel", "1", "1 to enable reference picture selection mode, 0 to disable."},
        {"video.small_nalu", "0", "1 to enable H264 small nalu mode, 0 to disable."},
        {"nego.recv.width", "640",
         "Following parameters are used be negotiation with peer, including image size, bitrate and frame rate."},
        {"nego.recv.height", "480"},
        {"nego.recv.fr", "20"},
        {"nego.recv.br.min", "30"},
        {"nego.recv.br.max", "1000"},
        {"nego.send.size", "400000"},
        {"nego.send.fr", "20"},
        {"nego.send.br.min", "30"},
        {"nego.send.br.max", "1000"},
    };
}

IniRows iosRows() {
    return {{"audio.spk", "1"},
            {"video.ars.br.min", "0"},
            {"video.ars.br.max", "2000000"},
            {"video.ars.br.start", "0"},
            {"video.cam.angle", "0"}};
}

IniRows ipadRows() {
    return joined(iosRows(), {{"nego.recv.width", "320"}, {"nego.recv.height", "240"}});
}

std::vector<ModelRows> modelTable() {
    const IniRow pcmu{"audio.codec", "PCMU"};
    const IniRow systemAec{"audio.aec.mode", "OS"};
    const IniRows iphone5 = joined({systemAec}, negotiation("352", "200", "310000", "20"));
    return {
        {{"iPod4,*"}, joined({pcmu}, negotiation("288", "192", "55000", "9"))},
        {{"iPod5,*"}, negotiation("352", "200", "150000", "20")},
        {{"iPhone3,*"}, joined({pcmu, systemAec}, negotiation("288", "192", "55000", "9"))},
        {{"iPhone4,*"}, joined({systemAec}, negotiation("312", "208", "150000", "15"))},
        {{"iPhone5,*"}, iphone5},
        {{"iPhone6,*"}, joined(iphone5, {{"audio.anr.mode", "Low"}})},
        {{"iPad1,*"}, joined({pcmu}, negotiation("320", "240", "80000", "10"))},
        {{"iPad2,1", "iPad2,2", "iPad2,3", "iPad2,4", "iPad3,1", "iPad3,2", "iPad3,3"},
         negotiation("320", "240", "200000", "15")},
        {{"iPad3,4", "iPad3,5", "iPad3,6", "iPad2,5", "iPad2,6", "iPad2,7"}, negotiation("320", "240", "310000", "20")},
    };
}

std::span<const ValueNames> valueNames() {
    // Never destroyed, as a media thread may ask while the process exits.
    // clang-format off
    static const auto* const tables = new std::vector<ValueNames>{
        {"audio.aec.mode", {{0, "Normal"}, {1, "OS"}, {2, "AES"}, {3, "Adaptive-Fde"}, {4, "Adaptive-Sde"},
            {5, "Fraunhofer"}}},
        {"audio.anr.mode", {{0, "Low"}, {1, "Mid"}, {2, "High"}, {3, "VeryHigh"}}},
        {"audio.rx_anr.mode", {{0, "Low"}, {1, "Mid"}, {2, "High"}, {3, "VeryHigh"}}},
        {"audio.agc.mode", {{0, "Analog"}, {1, "OS"}, {2, "Digital"}, {3, "Fixed"}}},
        {"audio.rx_agc.mode", {{0, "Fixed"}, {1, "Adaptive"}}},
        {"audio.vad.mode", {{0, "Normal"}, {1, "Low"}, {2, "Mid"}, {3, "High"}}},
        {"audio.codec", {{0, "PCMU"}, {1, "GSM"}, {2, "G723"}, {3, "PCMA"}, {4, "G722"}, {5, "AAC"}, {6, "G7221"},
            {7, "G726-16"}, {8, "G726-24"}, {9, "G726-32"}, {10, "G726-40"}, {11, "G728"}, {13, "G729"},
            {14, "G729D"}, {15, "G729E"}, {16, "iLBC"}, {17, "telephone-event"}, {18, "tone"}, {19, "DVI4"},
            {20, "AMR"}, {21, "AMR-WB"}, {22, "EVRC"}, {23, "EVRC0"}, {24, "EVRC1"}, {25, "EVRCB"}, {26, "EVRCB0"},
            {27, "EVRCB1"}, {28, "iSAC"}, {12, "CN"}, {30, "parityfec"}, {31, "ulpfec"}, {32, "red"}}},
        {"video.codec", {{0, "JPEG"}, {1, "H261"}, {2, "H263"}, {3, "H263-1998"}, {4, "H263-2000"}, {5, "H264"},
            {6, "H264-SVC"}, {7, "MPEG4"}, {8, "MP1S"}, {9, "MP2P"}, {10, "MP4V-ES"}, {11, "VP8"}, {12, "red"},
            {13, "ulpfec"}, {14, "parityfec"}}},
        {"video.ars.mode", {{0, "Clear"}, {1, "Fluent"}}},
    };
    // clang-format on
    return *tables;
}

} // namespace rtc::mme
