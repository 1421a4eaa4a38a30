#pragma once

#include "Common/Exception.h"

namespace Common {

[[noreturn]] inline void throwNotSupported(Exception::Here here = Exception::Here()) {
    throw Exception("not support", here);
}

[[noreturn]] inline void throwInvalidType(Exception::Here here = Exception::Here()) {
    throw Exception("invalid stream type", here);
}

[[noreturn]] inline void throwReadFailed(Exception::Here here = Exception::Here()) {
    throw Exception("read stream failed", here);
}

} // namespace Common
