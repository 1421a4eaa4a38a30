#pragma once

#include "Common/Application.h"

#include <functional>
#include <mutex>
#include <vector>

namespace Client {

/// Takes the work that a packet causes off the poll thread: it runs on the application's processors, in order, one job
/// at a time. Any thread may use it.
class JobQueue final : public virtual Common::Shared {
public:
    explicit JobQueue(Common::Handle<Common::Application> application) : _application(std::move(application)) {}

    /// When too many wait, the job is dropped, as a full socket would have dropped its packet.
    void add(std::function<void()> job);

private:
    void start();
    void runWaiting();

    const Common::Handle<Common::Application> _application;

    std::mutex _mutex; // guards the rest
    std::vector<std::function<void()>> _waiting;
    bool _isStarted = false;
};

} // namespace Client
