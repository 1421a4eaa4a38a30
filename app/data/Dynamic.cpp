#include "app/data/Dynamic.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields Dynamic::fields() const {
    static constexpr Field Table[] = {
        field<&Dynamic::status>("type"), field<&Dynamic::createTime>("create_time"),
        field<&Dynamic::user>("user"),   field<&Dynamic::opinion>("comment"),
        field<&Dynamic::topic>("topic"),
    };
    return Table;
}

Signal<Refs<Dynamic>> Dynamic::dynamicListWithPageNum(int pageNum) {
    return api::XKApiSiteDynamic(pageNum).toList<Dynamic>();
}

} // namespace mirovo
