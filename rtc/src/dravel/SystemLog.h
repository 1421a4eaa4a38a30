#pragma once

#include <stdexcept>
#include <string>

namespace dravel {

/// Begins this process's lines in the system log with `ident`, and copies them to the standard error.
void setLogIdent(const std::string& ident);
void logInfo(const std::string& text);
/// "<source>:<line>(<the last system or ZeroMQ error>):<step>".
void logError(const std::string& step, const char* source = __builtin_FILE(), int line = __builtin_LINE());

/// A step without which the transport can't go on has failed. Making one logs it.
class StepFailed : public std::runtime_error {
public:
    explicit StepFailed(const std::string& step, const char* source = __builtin_FILE(), int line = __builtin_LINE())
        : runtime_error(step) {
        logError(step, source, line);
    }
};

} // namespace dravel
