// Linked into every test program. The thread sanitizer can't see the atomic operations inside a library that was not
// built with it, and takes that library's own hand-overs between its threads for races.

extern "C" const char* __tsan_default_suppressions() {
    return "race:libpulse\n"
           "race:libav\n"
           "called_from_lib:libzmq.so\n"
           "race:libzmq.so\n";
}

// cubeb leaves behind one small request to PulseAudio for each sound device that comes or goes. Qt's HTTP thread is
// told to quit with the application, and may do so before it has freed a request that was aborted a moment earlier.
// Its VNC platform leaves its map of what has changed on the screen.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libpulse\n"
           "leak:libQt6Network.so\n"
           "leak:libqvnc.so\n";
}
