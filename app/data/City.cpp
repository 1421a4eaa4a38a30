#include "app/data/City.h"

#include "app/base/Mapper.h"

namespace mirovo {

Fields City::fields() const {
    static constexpr Field Table[] = {
        required<&City::name>("name"),
        required<&City::areaMuArr>("area"),
    };
    return Table;
}

} // namespace mirovo
