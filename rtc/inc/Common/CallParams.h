#pragma once

#include "Common/Containers.h"
#include "Common/Handle.h"
#include "Common/String.h"

namespace Common {

/// The named texts that travel ahead of a request. "id" and "__magic" are the framework's own; "host" and "account"
/// appear in its log lines. Any thread may use them.
class CallParams : public virtual Shared {
public:
    static Handle<CallParams> create(StrStrMap params = {});

    /// False, and `value` as it was, when there is no such key.
    virtual bool getParam(const String& key, String& value) = 0;
    /// An empty value erases the key.
    virtual void setParam(const String& key, const String& value) = 0;
    virtual void clear() = 0;

    /// Copies the entries, or those whose keys begin with `prefix`, over those of `out`.
    virtual void getParams(StrStrMap& out) = 0;
    virtual void getParams(const String& prefix, StrStrMap& out) = 0;
    /// Stores every entry, empty values too.
    virtual void setParams(const StrStrMap& params) = 0;
};

} // namespace Common
