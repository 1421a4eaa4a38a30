#include "app/data/Province.h"

#include "app/base/Mapper.h"

namespace mirovo {

Fields Province::fields() const {
    static constexpr Field table[] = {
        required<&Province::name>("name"),
        field<&Province::cityMuArr>("city"),
    };
    return table;
}

} // namespace mirovo
