#include "rtc/mdm/ParameterTables.h"

namespace rtc::mdm {
namespace {

/// A value and the comment that says how it comes about.
struct Product {
    const char* value;
    const char* factors;
};

struct Screen {
    Product area;
    const char* ratioX100;
    const char* inchesX10;
};

constexpr Screen Phone40{{"614400", "960x640"}, "150", "40"};
constexpr Screen Phone45{{"727040", "1136x640"}, "178", "45"};
constexpr Screen Phone47{{"1000500", "1334*750"}, "178", "47"};
constexpr Screen Phone55{{"2073600", "1920*1080"}, "178", "55"};
constexpr Screen Tablet79{{"786432", "1024x768"}, "133", "79"};
constexpr Screen Tablet97{{"786432", "1024x768"}, "133", "97"};
constexpr Screen FineTablet79{{"3145728", "2048x1536"}, "133", "79"};
constexpr Screen FineTablet97{{"3145728", "2048x1536"}, "133", "97"};

/// The throughputs are those with complex and with simple audio processing.
IniRows device(Screen screen, Product complex, Product simple, const char* aecMode = "OS") {
    return {
        {"mmp.speaker.volume.max", "100"},
        {"mmp.aec.mode", aecMode},
        {"mmp.screen.area", screen.area.value, screen.area.factors},
        {"mmp.screen.ratiox100", screen.ratioX100},
        {"mmp.screen.sizex10", screen.inchesX10},
        {"mmp.video.th1.max", complex.value, complex.factors},
        {"mmp.video.th2.max", simple.value, simple.factors},
    };
}

IniRows device(Screen screen, Product throughput) {
    return device(screen, throughput, throughput);
}

} // namespace

IniRows parameterRows() {
    return {
        {"mmp.android.audio.mode", "VoIP", "Mode can be SYS, VoIP"},
        {"mmp.speaker.volume.max", "100", "Max appropriate speaker volumne (1-100)"},
        {"mmp.audio.rec.mode", "SYS", "Mode can be SYS, VoIP"},
        {"mmp.audio.play.mode", "SYS", "Mode can be SYS, MUSIC"},
        {"mmp.aec.mode", "SDE", "Mode can be SDE, OS, AES, AEC"},
        {"mmp.echo.delay.ms", "0", "echo delay in ms."},
        {"mmp.rxagc.target", "6", "Incoming stream agc target in dbov"},
        {"mmp.rxagc.enable", "On", "Rx AGC on or off"},
        {"mmp.screen.ratiox100", "150", "Screen resolution Height/Width * 100"},
        {"mmp.screen.sizex10", "50", "Screen size in inches * 10"},
        {"mmp.screen.area", "921600", "Screen resolution: width*height"},
        {"mmp.video.th1.max", "10137600", "Video throughtput width*height*fps with complex audio settings"},
        {"mmp.video.th2.max", "10137600", "Video throughtput width*height*fps with simple audio settings"},
        {"mmp.cpu.load", "0", "CPU max load in media test"},
        {"mmp.cstm.w", "0", "custom width"},
        {"mmp.cstm.h", "0", "custom height"},
        {"mmp.cstm.acdc", "", "custom audio codec"},
        {"mmp.cstm.vcdc", "", "custom video codec"},
    };
}

IniRows generalRows() {
    return {
        {"an.config.auto", "1", "1 to enable auto config, vice versa"},
        {"an.config.local", "0", "1 to enable local mmp, otherwise use remote/top10 mmp"},
        {"an.config.remote.upd", "0", "1 indicates remote mmp updated, otherwise remote mmp is not updated"},
        {"an.br.mode", "1", "AN br mode, available: low=0 mid=1 high=2"},
        {"device", "", "device name"},
        {"dat.audio.subjective.score", "0", "audio DAT subjective score"},
    };
}

std::vector<ModelRows> modelTable() {
    constexpr Product Small4{"221184", "288x192x4"};
    constexpr Product Small9{"497664", "288x192x9"};
    constexpr Product Vga10{"3072000", "640x480x10"};
    constexpr Product Vga13{"3993600", "640x480x13"};
    constexpr Product Hd18{"16588800", "1280x720x18"};
    constexpr Product Hd30{"27648000", "1280x720x30"};
    return {
        {{"iPhone3,*"}, device(Phone40, Small4, Small9)},
        {{"iPhone4,*"}, device(Phone40, {"3686400", "640x480x8"}, {"3993600", "640x480x11"})},
        {{"iPhone5,*"}, device(Phone45, {"8294400", "1280x720x9"})},
        {{"iPhone6,*"}, device(Phone45, {"13824000", "1280x720x15"})},
        {{"iPhone7,1"}, device(Phone55, Hd30)},
        {{"iPhone7,2"}, device(Phone47, Hd30)},
        {{"iPod4,*"}, device(Phone40, Small4, Small9, "AEC")},
        {{"iPod5,*"}, device(Phone45, Vga10)},
        {{"iPad2,1", "iPad2,2", "iPad2,3", "iPad2,4"}, device(Tablet97, {"3686400", "640x480x12"}, Vga13)},
        {{"iPad2,5", "iPad2,6", "iPad2,7"}, device(Tablet79, Vga13, {"4608000", "640x480x15"})},
        {{"iPad3,1", "iPad3,2", "iPad3,3"}, device(FineTablet97, {"5000000", "guess"})},
        {{"iPad3,4", "iPad3,5", "iPad3,6"}, device(FineTablet97, {"9216000", "1280x720x10"})},
        {{"iPad4,1", "iPad4,2", "iPad4,3"}, device(FineTablet97, Hd18)},
        {{"iPad4,4", "iPad4,5", "iPad4,6", "iPad4,7", "iPad4,8", "iPad4,9"}, device(FineTablet79, Hd18)},
        {{"iPad5,3", "iPad5,4"}, device(FineTablet97, Hd30)},
        {{"iPhone*"}, device(Phone47, Hd30)},
        {{"iPod*"}, device(Phone45, Vga10)},
        {{"iPad*"}, device(FineTablet97, Hd30)},
    };
}

} // namespace rtc::mdm
