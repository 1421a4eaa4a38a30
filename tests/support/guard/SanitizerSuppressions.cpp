// Linked into every test program. The thread sanitizer can't see the atomic operations inside a library that was not
// built with it, and takes that library's own hand-overs between its threads for races.

extern "C" const char* __tsan_default_suppressions() {
    return "race:libpulse\n"
           "called_from_lib:libzmq.so\n"
           "race:libzmq.so\n";
}

// spandsp's loss concealment shifts its own history towards the front with memcpy, so the two ranges overlap when it is
// given fewer than 140 samples. The C library copies that correctly.
extern "C" const char* __asan_default_suppressions() {
    return "interceptor_via_fun:plc_fillin\n"
           "interceptor_via_fun:plc_rx\n";
}
