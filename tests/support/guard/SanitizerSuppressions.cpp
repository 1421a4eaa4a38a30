// Linked into every test program. The thread sanitizer can't see the atomic operations inside a library that was not
// built with it, and takes that library's own hand-overs between its threads for races.

extern "C" const char* __tsan_default_suppressions() {
    return "race:libpulse\n"
           "called_from_lib:libzmq.so\n"
           "race:libzmq.so\n";
}
