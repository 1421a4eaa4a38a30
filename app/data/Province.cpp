#include "app/data/Province.h"

#include "app/base/Mapper.h"

namespace mirovo {

Fields Province::fields() const {
    static constexpr Field Table[] = {
        required<&Province::name>("name"),
        field<&Province::cityMuArr>("city"),
    };
    return Table;
}

} // namespace mirovo
