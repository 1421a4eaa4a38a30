#include "tests/app/monkey/Journal.h"

#include <array>
#include <atomic>
#include <csignal>
#include <cstdio>

namespace mirovo::monkey {

namespace {

// In fixed memory, since a process that is dying reads it, from whichever thread.
unsigned runSeed = 0;
std::array<std::array<char, 240>, 60> lastLines;
std::atomic<size_t> lineCount;

[[maybe_unused]] void printAndDie(int signal) {
    journal::print();
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

} // namespace

void journal::begin(unsigned seed) {
    runSeed = seed;
    lineCount = 0;
#ifndef __SANITIZE_ADDRESS__
    std::signal(SIGABRT, printAndDie);
    std::signal(SIGSEGV, printAndDie);
#endif
}

void journal::note(const QString& line) {
    auto& kept = lastLines[lineCount % lastLines.size()];
    qstrncpy(kept.data(), qUtf8Printable(line.simplified()), kept.size());
    ++lineCount;
    if (qEnvironmentVariableIsSet("MIROVO_MONKEY_TRACE"))
        std::fprintf(stderr, "%s\n", kept.data());
}

void journal::print() {
    std::fprintf(stderr, "The last actions of MIROVO_MONKEY_SEED=%u:\n", runSeed);
    const size_t end = lineCount;
    for (size_t line = end - std::min(end, lastLines.size()); line < end; ++line)
        std::fprintf(stderr, "  %s\n", lastLines[line % lastLines.size()].data());
}

} // namespace mirovo::monkey

/// A failed assertion and an exception that nobody catches then get a report too, with their stack.
extern "C" const char* __asan_default_options() {
    return "handle_abort=1";
}

extern "C" void __asan_on_error() {
    mirovo::monkey::journal::print();
}

extern "C" void __ubsan_on_report() {
    mirovo::monkey::journal::print();
}
