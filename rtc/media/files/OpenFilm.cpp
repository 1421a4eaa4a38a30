#include "rtc/media/files/OpenFilm.h"

#include <filesystem>

namespace qivmme {

std::unique_ptr<OpenFilm> OpenFilm::open(const std::string& path) {
    // Opening a pipe would wait for somebody who writes to it.
    std::error_code error;
    const FilmPlugin* const plugin = std::filesystem::is_regular_file(path, error) ? FilmPlugin::get() : nullptr;
    auto film = std::make_unique<OpenFilm>();
    film->pictures = plugin ? plugin->openPictures(path) : nullptr;
    if (!film->pictures || !(film->firstPicture = film->pictures->next()))
        return nullptr;
    film->sound = plugin->openSound(path, SampleRate);
    if (film->sound)
        film->firstSound = film->sound->next();
    return film;
}

} // namespace qivmme
