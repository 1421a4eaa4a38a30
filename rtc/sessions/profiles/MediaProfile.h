#pragma once

#include "rtc/sessions/profiles/MediaSettings.h"
#include "rtc/sessions/profiles/ProfileComponent.h"

namespace rtc {

/// "MNP": what this terminal can do with media. It is held against the codecs and devices of the voice and video
/// components when it is made and after each load.
class MediaProfile final : public ProfileComponent, public MediaSettings {
public:
    static constexpr char Name[] = "MNP";

    MediaProfile();

    const char* name() const override { return Name; }
    uint32_t version() const override { return 17; }
    ProfileTable userFields() override;
    ProfileTable systemFields() override;
    void validate() override;
    /// "msp_new_born" and "mnp_media_parm" apply the settings to the engines, "mnp_qos_parm" only the switches.
    void onChange(std::string_view change) override;

private:
    /// With `refill`, the engine's values replace those that a codec has. False when the engine doesn't answer.
    bool validateVoice(bool refill);
    bool validateVideo(bool refill);
    void validateAudioDevices();
    void applySwitches() const;
    void applySettings();
};

} // namespace rtc

int Mnp_DbInit();
void Mnp_DbDestroy();
/// Null while no client is open.
rtc::MediaSettings* Mnp_DbLocate();
