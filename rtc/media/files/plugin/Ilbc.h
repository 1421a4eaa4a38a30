#pragma once

#include "rtc/media/files/FilmPlugin.h"

namespace qivmme::film {

/// Null for a length that iLBC doesn't have.
std::unique_ptr<SpeechDecoder> ilbcDecoder(size_t frameLength);

} // namespace qivmme::film
