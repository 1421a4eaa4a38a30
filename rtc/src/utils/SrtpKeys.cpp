#include "rtc/src/utils/SrtpKeys.h"

#include "rtc/src/toolbox/SecureRandom.h"

namespace vyx {

SrtpKeys SrtpKeys::draw() {
    const auto key = [] { return rtc::secureRandomText(30, "abcdefghijklmnopqrstuvwxyz"); };
    return {key(), key(), key()};
}

JsonValue SrtpKeys::toJson() const {
    JsonValue keys;
    keys.member("aud") = JsonValue::text(audio);
    keys.member("vid") = JsonValue::text(video);
    keys.member("scr") = JsonValue::text(screen);
    return keys;
}

} // namespace vyx
