#pragma once

#include "Common/String.h"

#include <exception>

namespace Common {

/// Every failure inside the framework. At a call's boundary it becomes a result code, its location and its reason.
class Exception : public std::exception {
public:
    /// The place in the source that leaves this argument out.
    struct Here {
        explicit Here(const char* file = __builtin_FILE(), int line = __builtin_LINE()) : file(file), line(line) {}
        const char* file;
        int line;
    };

    /// The location is "file:line" of the place that makes the exception.
    explicit Exception(String reason, Here here = Here()) : Exception(std::move(reason), here.file, here.line) {}
    Exception(String reason, const char* file, int line);
    /// With a peer's location, or with none: `Exception(reason, "")`.
    Exception(String reason, String location) noexcept;

    const String& reason() const noexcept { return _reason; }
    const String& location() const noexcept { return _location; }
    const char* what() const noexcept override { return _reason.c_str(); }

private:
    String _reason;
    String _location;
};

} // namespace Common
