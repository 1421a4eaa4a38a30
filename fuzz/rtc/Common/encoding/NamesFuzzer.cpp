#include "Common/ObjectId.h"
#include "fuzz/rtc/Common/encoding/Require.h"

using namespace Common;

extern "C" int LLVMFuzzerTestOneInput(const char* data, std::size_t size) {
    const String text(data, static_cast<int>(size));

    StrVec hosts;
    StrStrMap maps;
    decodeEndpointHosts(text, hosts);
    decodeEndpointMaps(text, maps);

    EndpointVec endpoints;
    if (decodeEndpointVec(text, endpoints)) {
        encodeEndpointVec(endpoints, text.substr(text.size() / 2));
        for (const Endpoint& endpoint : endpoints)
            require(endpoint.port >= 0 && endpoint.port <= 65535);
    }

    // A peer must find the same object under the path that we print.
    ObjectId id;
    if (decodeObjectId(text, id)) {
        ObjectId again;
        require(decodeObjectId(encodeObjectIdPath(id), again));
        require(again.identity == id.identity && again.categories == id.categories);
        encodeObjectId(id);
    }
    return 0;
}
