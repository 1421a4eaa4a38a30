#pragma once

#include "Common/Exception.h"

/// The reason that `action` throws; empty when it doesn't.
template <class Action>
Common::String failureOf(Action action) {
    try {
        action();
        return {};
    } catch (const Common::Exception& error) {
        return error.reason();
    }
}
