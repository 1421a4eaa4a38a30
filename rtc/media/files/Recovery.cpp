#include "rtc/media/files/Recovery.h"

#include "rtc/media/files/FilmPlugin.h"

#include <cstdio>
#include <fstream>

namespace qivmme {
namespace {

std::string companionOf(const std::string& path, VideoFileFormat format) {
    return path + (format == VideoFileFormat::Mp4 ? ".vie" : ".index");
}

} // namespace

void markUnfinished(const std::string& path, VideoFileFormat format) {
    const std::ofstream companion(companionOf(path, format));
}

void markFinished(const std::string& path, VideoFileFormat format) {
    std::remove(companionOf(path, format).c_str());
}

bool recoverFilm(const std::string& path, VideoFileFormat format) {
    const FilmPlugin* const plugin = FilmPlugin::get();
    const std::string repaired = path + ".repaired";
    if (!plugin || !plugin->remux(path, repaired, format) || std::rename(repaired.c_str(), path.c_str()) != 0) {
        std::remove(repaired.c_str());
        return false;
    }
    markFinished(path, format);
    return true;
}

} // namespace qivmme
