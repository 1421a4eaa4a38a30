#include "tests/support/sound/server/SoundServer.h"

#include "tests/support/Eventually.h"
#include "tests/support/TempDir.h"

#include <cstdlib>
#include <stdexcept>

namespace support {
namespace {

/// Writes the server's script, and gives the command that runs it.
std::string prepare(const std::string& folder) {
    writeFile(folder + "/server.pa", "load-module module-null-sink sink_name=speaker norewinds=1\n"
                                     "load-module module-null-sink sink_name=unused norewinds=1\n"
                                     "load-module module-remap-source source_name=microphone master=speaker.monitor\n"
                                     "load-module module-remap-source source_name=deaf master=unused.monitor\n"
                                     "set-default-sink speaker\n"
                                     "set-default-source microphone\n"
                                     "load-module module-native-protocol-unix auth-anonymous=1 socket=" +
                                         folder + "/socket");
    std::filesystem::remove(folder + "/socket");
    return "env LD_LIBRARY_PATH='" SOUND_SERVER_FOLDER "' '" SOUND_SERVER_FOLDER "/pulseaudio' -n --daemonize=no "
           "--exit-idle-time=-1 --use-pid-file=no --disable-shm --realtime=no --high-priority=no "
           "-p '" SOUND_SERVER_FOLDER "' -F '" +
           folder + "/server.pa' 2>'" + folder + "/server.log'";
}

} // namespace

bool SoundServer::isInstalled() {
    return std::filesystem::exists(SOUND_SERVER_FOLDER "/pulseaudio");
}

void SoundServer::confineTo(const std::string& folder) {
    setenv("PULSE_SERVER", ("unix:" + folder + "/socket").c_str(), 1);
    setenv("ALSA_CONFIG_PATH", "/dev/null", 1);
    setenv("HOME", folder.c_str(), 1);
    setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
    unsetenv("XDG_CONFIG_HOME");
}

SoundServer::SoundServer(const std::string& folder) : Program(prepare(folder)) {
    if (!eventually([&] { return listensAt(folder + "/socket") || exitCode(); }) || exitCode())
        throw std::runtime_error("the sound server doesn't start: " + readFile(folder + "/server.log"));
}

} // namespace support
