#include "rtc/sessions/rme/Rme.h"

#include "rtc/mvc/MvcSounds.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/sessions/rsd/Rsd.h"
#include "rtc/src/zos/Slots.h"

namespace {

constexpr uint32_t Slot = 150;
constexpr char Name[] = "RME";

constexpr RmeTone Tones[] = {
    {"Key 0", "Tone0"},        {"Key 1", "Tone1"},           {"Key 2", "Tone2"},
    {"Key 3", "Tone3"},        {"Key 4", "Tone4"},           {"Key 5", "Tone5"},
    {"Key 6", "Tone6"},        {"Key 7", "Tone7"},           {"Key 8", "Tone8"},
    {"Key 9", "Tone9"},        {"Key *", "ToneStar"},        {"Key #", "TonePound"},
    {"Incoming Call", "Ring"}, {"Ring Back", "RingBack"},    {"Call Failed", "CallFailed"},
    {"Busy", "Busy"},          {"Call Waiting", "CallWait"}, {"Call Forwarded", "Forward"},
    {"Hang Up", "Term"},       {"Remote Hold", "Held"},      {"Message Received", "MsgRecv"},
};

struct Ring {
    std::string folder = "ring";
};

} // namespace

int Rme_EnbStart() {
    if (Rsd_EnbStart(Name, {}, [] { Zos_SysEnvDetach(Slot); }) != ZOS_OK)
        return rtc::rmeLog.failure("enabler start.");
    return ZOS_OK;
}

void Rme_EnbStop() {
    Rsd_EnbStop(Name);
}

int Rme_RingSetDir(std::string folder) {
    Zos_SysEnvObtain<Ring>(Slot)->folder = std::move(folder);
    return ZOS_OK;
}

std::string Rme_RingGetDir() {
    return Zos_SysEnvObtain<Ring>(Slot)->folder;
}

const RmeTone* Rme_RingGetTone(uint32_t type) {
    return type < std::size(Tones) ? &Tones[type] : nullptr;
}

int Rme_SndStop(uint32_t type) {
    return Mvc_SndPlayStopByType(type);
}
