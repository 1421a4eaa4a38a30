#pragma once

#include "rtc/media/files/FilmPlugin.h"
#include "rtc/media/files/plugin/TrackDecoder.h"

namespace qivmme::film {

std::unique_ptr<FilmTrack<FilmPicture>> pictureTrack(TrackDecoder decoder);
std::unique_ptr<FilmTrack<FilmSound>> soundTrack(TrackDecoder decoder, int sampleRate);

} // namespace qivmme::film
