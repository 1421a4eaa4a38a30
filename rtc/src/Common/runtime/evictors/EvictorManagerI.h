#pragma once

#include "rtc/src/Common/runtime/NamedManager.h"
#include "rtc/src/Common/runtime/evictors/ObjectEvictorI.h"

namespace Common {

class EvictorManagerI final : public NamedManager<ObjectEvictorI> {
public:
    explicit EvictorManagerI(const Handle<AppContext>& context) : _context(context) {}

    Handle<ObjectEvictor> createEvictor(const String& name, const Handle<ObjectLoader>& loader) {
        const auto evictor = makeHandle<ObjectEvictorI>(this, _context, name, loader);
        return loader && add("EvictorManagerI::createEvictor", name, evictor) ? evictor : nullptr;
    }

private:
    const Handle<AppContext> _context;
};

} // namespace Common
