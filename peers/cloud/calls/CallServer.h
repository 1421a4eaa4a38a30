#pragma once

#include "peers/cloud/calls/CallService.h"

namespace peers {

/// Has a cloud serve one-to-one calls for as long as this lives. The cloud must outlive it, and takes only one.
class CallServer {
public:
    explicit CallServer(Cloud& cloud) : _service(Common::makeHandle<CallService>(cloud)) {
        cloud.application().addScheduler(_service);
        cloud.addObject("#CallServerEx", _service);
    }
    ~CallServer() { _service->shutDown(); }
    CallServer(const CallServer&) = delete;
    CallServer& operator=(const CallServer&) = delete;

    CallService* operator->() const { return _service.get(); }

private:
    const Common::Handle<CallService> _service;
};

} // namespace peers
