#include "peers/cloud/services/Services.h"
#include "rtc/external/src/AccessRouter/AccessRouter.h"

using namespace Common;

namespace peers {
namespace {

class Entry final : public AccessRouter::AccessEntryServer {
public:
    Entry(const String& appKey, const String& domain, const StrStrMap& configs, const StrVec& routers)
        : _appKey(appKey), _domain(domain), _configs(configs), _routers(routers) {}

    bool getConfigs(const Call&, const String& appKey, String& domain, StrStrMap& configs, StrVec& routers) override {
        if (appKey != _appKey)
            throw Exception("appkey-error");
        domain = _domain;
        configs = _configs;
        routers = _routers;
        return true;
    }

private:
    const String _appKey;
    const String _domain;
    const StrStrMap _configs;
    const StrVec _routers;
};

} // namespace

Server makeAccessEntry(const String& appKey, const String& domain, const StrStrMap& configs, const StrVec& routers) {
    return makeHandle<Entry>(appKey, domain, configs, routers);
}

} // namespace peers
