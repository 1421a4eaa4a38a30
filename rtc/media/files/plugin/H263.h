#pragma once

#include "rtc/media/files/H263.h"

#include <memory>

namespace qivmme::film {

std::unique_ptr<H263Encoder> h263Encoder(int width, int height, float frameRate, size_t maxPiece);
std::unique_ptr<H263Decoder> h263Decoder();

} // namespace qivmme::film
