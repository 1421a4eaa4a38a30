#pragma once

#include "rtc/media/video/codecs/Coding.h"

namespace qivmme::h263 {

/// "H263", in the payloads of RFC 2190.
const Coding& coding();

} // namespace qivmme::h263
