#include "rtc/media/files/FilmPlugin.h"

#include "rtc/media/api/Trace.h"

#include <dlfcn.h>
#include <filesystem>

namespace qivmme {
namespace {

const FilmPlugin* load() {
    std::error_code error;
    const auto path = std::filesystem::read_symlink("/proc/self/exe", error).replace_filename("libmirovo-film.so");
    void* const library = error ? nullptr : dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    void* const entry = library ? dlsym(library, "mirovoFilmPlugin") : nullptr;
    if (entry)
        return reinterpret_cast<decltype(&mirovoFilmPlugin)>(entry)();
    Trace::add(TraceError, TraceModule::Video, -1, "films can be neither played nor recorded: %s",
               error ? error.message().c_str() : dlerror());
    return nullptr;
}

} // namespace

const FilmPlugin* FilmPlugin::get() {
    static const FilmPlugin* const plugin = load();
    return plugin;
}

} // namespace qivmme
