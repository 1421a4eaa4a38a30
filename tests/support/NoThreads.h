#pragma once

#include <pthread.h>

namespace support {

/// While it lives the system refuses every new thread: it has no memory for a stack of the size that they are given.
class NoThreads {
public:
    NoThreads() {
        pthread_getattr_default_np(&_usual);
        pthread_attr_t huge = _usual;
        pthread_attr_setstacksize(&huge, size_t{1} << 46);
        pthread_setattr_default_np(&huge);
    }
    ~NoThreads() { pthread_setattr_default_np(&_usual); }
    NoThreads(const NoThreads&) = delete;
    NoThreads& operator=(const NoThreads&) = delete;

private:
    pthread_attr_t _usual{};
};

} // namespace support
