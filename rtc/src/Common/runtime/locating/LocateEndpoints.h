#pragma once

#include "Common/Containers.h"
#include "rtc/src/Common/runtime/locating/LocateList.h"

namespace Common {

class ResolvedEndpoints;

/// A list of the endpoints that the locator names for a key.
class LocateEndpoints : public LocateList {
public:
    LocateEndpoints(const Handle<LocateManagerI>& manager, const String& key, bool shared);

    void checkLocate() override;
    bool connect(const Handle<AgentCallI>& call) override;
    bool onReplicaRefused(const Handle<AgentCallI>& call, bool expired) override;
    bool onAdapterNotActivated(const Handle<AgentCallI>& call, bool expired) override;

protected:
    struct Answer {
        StrVec endpoints;
        StrVec adapters;
        int span = 1;

        String toString() const;
    };

    /// Makes `answer` the list's endpoints; one that `found` nothing leaves it empty and failed.
    void take(const char* operation, bool found, const Answer& answer, const String& logText);

private:
    const Handle<ResolvedEndpoints> _endpoints;
};

/// The endpoints of an adapter, or with "$" and a cloud's id, those that lead into that cloud.
class LocateAdapterI final : public LocateEndpoints {
public:
    using LocateEndpoints::LocateEndpoints;

private:
    void ask(const Handle<CallParams>& credentials, bool force) override;
    void takeAnswer(int result, const Handle<IputStream>& reply) override;
};

/// The endpoints of the adapters that publish a category.
class LocateCategoryI final : public LocateEndpoints {
public:
    using LocateEndpoints::LocateEndpoints;

private:
    void ask(const Handle<CallParams>& credentials, bool force) override;
    void takeAnswer(int result, const Handle<IputStream>& reply) override;
};

/// The endpoints of the adapters that publish an identity.
class LocateObjectI final : public LocateEndpoints {
public:
    using LocateEndpoints::LocateEndpoints;

private:
    void ask(const Handle<CallParams>& credentials, bool force) override;
    void takeAnswer(int result, const Handle<IputStream>& reply) override;
};

} // namespace Common
