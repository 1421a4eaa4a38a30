#pragma once

#include "rtc/media/files/FilmPlugin.h"
#include "rtc/media/files/plugin/TrackDecoder.h"

namespace qivmme::film {

/// Null for pictures that aren't planar YUV of 8 bits.
std::unique_ptr<FilmTrack<FilmPicture>> pictureTrack(TrackDecoder decoder);
std::unique_ptr<FilmTrack<FilmSound>> soundTrack(TrackDecoder decoder, int sampleRate);

} // namespace qivmme::film
