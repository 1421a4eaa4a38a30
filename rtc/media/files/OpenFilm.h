#pragma once

#include "rtc/media/files/FilmPlugin.h"

namespace qivmme {

/// A film that is ready to be played: its file is open, and its beginning is decoded. That can take long, so do it
/// before you take a lock that others wait for.
struct OpenFilm {
    static constexpr int SampleRate = 16'000;

    /// Null for a file without pictures that can be decoded.
    static std::unique_ptr<OpenFilm> open(const std::string& path);

    std::unique_ptr<FilmTrack<FilmPicture>> pictures;
    std::optional<FilmPicture> firstPicture;
    /// Null for a silent film.
    std::unique_ptr<FilmTrack<FilmSound>> sound;
    std::optional<FilmSound> firstSound;
};

} // namespace qivmme
