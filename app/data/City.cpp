#include "app/data/City.h"

#include "app/base/Mapper.h"

namespace mirovo {

Fields City::fields() const {
    static constexpr Field table[] = {
        required<&City::name>("name"),
        required<&City::areaMuArr>("area"),
    };
    return table;
}

} // namespace mirovo
