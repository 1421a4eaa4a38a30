#include "rtc/media/devices/audio/LibraryTurn.h"

#include "rtc/src/toolbox/Immortal.h"

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace qivmme::audio {
namespace {

using namespace std::chrono_literals;

constexpr auto UsualClosing = 500ms;

struct Turns {
    std::mutex mutex;
    std::condition_variable_any ended;
    int microphones = 0;
    int speakers = 0;
};

Turns& turns() {
    return rtc::immortal<Turns>();
}

} // namespace

LibraryTurn::LibraryTurn(Direction direction, const std::stop_token& stop)
    : _inLibrary(direction == Direction::Input ? turns().microphones : turns().speakers) {
    std::unique_lock lock(turns().mutex);
    if (!turns().ended.wait_for(lock, stop, UsualClosing, [this] { return _inLibrary == 0; }))
        turns().ended.wait(lock, stop, [this] { return _inLibrary < MostAtOnce; });
    ++_inLibrary;
}

LibraryTurn::~LibraryTurn() {
    const std::lock_guard lock(turns().mutex);
    --_inLibrary;
    turns().ended.notify_all();
}

} // namespace qivmme::audio
