#pragma once

#include "rtc/media/audio/codecs/Codec.h"

#include <memory>

namespace qivmme::audio {

// G.729 with Annexes A and B, as RFC 3551 carries it: frames of 10 ms, and perhaps one that describes a pause. We send
// no such frame, since a peer may not have Annex B.

std::unique_ptr<Encoder> makeG729Encoder();
std::unique_ptr<Decoder> makeG729Decoder();

} // namespace qivmme::audio
