#include "peers/cloud/services/Services.h"

#include "rtc/external/src/Group/Group.h"

using namespace Common;

namespace peers {
namespace {

/// A user's own group, of which we have only the properties: they are those of the account.
class OwnGroup final : public CloudService<Group::GroupServer> {
public:
    using CloudService::CloudService;

    bool getPropsPrefixs(const Call& call, const StrSet& prefixes, StrStrMap& properties) override {
        for (const String& prefix : prefixes)
            properties.merge(withPrefix(state().loginOf(call).account.properties, prefix));
        return true;
    }
};

} // namespace

Server makeGroup(const Handle<CloudState>& state) {
    return makeHandle<OwnGroup>(state);
}

} // namespace peers
