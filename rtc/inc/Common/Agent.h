#pragma once

#include "Common/ObjectAgent.h"

#include <utility>

namespace Common {

/// The base of the typed agents: a value that shares one object agent with its copies.
class Agent {
public:
    Agent() = default;
    Agent(Handle<ObjectAgent> agent) : _agent(std::move(agent)) {}
    Agent(const Agent&) = default;
    Agent& operator=(const Agent&) = default;
    virtual ~Agent() = default;

    explicit operator bool() const { return bool(objectAgent()); }
    Handle<ObjectAgent> objectAgent() const { return _agent; }

    void checkNull() const {
        if (!*this)
            throw Exception("null agent");
    }
    /// The object agent's own operations, such as its settings.
    Handle<ObjectAgent> operator->() const {
        checkNull();
        return _agent;
    }

private:
    Handle<ObjectAgent> _agent;
};

} // namespace Common
