#pragma once

#include <memory>
#include <vector>

namespace mirovo {

/// Keeps the desktop from blanking or locking the screen while it lives. Nothing here waits for an answer.
class IdleInhibitor {
public:
    IdleInhibitor();
    ~IdleInhibitor();

private:
    class SessionService;

    std::vector<std::unique_ptr<SessionService>> _services;
};

} // namespace mirovo
