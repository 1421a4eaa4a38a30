#include "app/data/BookContent.h"

#include "app/base/Mapper.h"

namespace mirovo {

Fields BookContent::fields() const {
    static constexpr Field Table[] = {
        field<&BookContent::topicId>("topic_id"),   field<&BookContent::topicTitile>("title"),
        field<&BookContent::sellerId>("seller_id"), field<&BookContent::buyerId>("buyer_id"),
        field<&BookContent::expectTime>("time"),    field<&BookContent::timeLegth>("length"),
        field<&BookContent::expectPrice>("price"),  field<&BookContent::remarks>("remarks"),
        field<&BookContent::avatar>("upfile"),      field<&BookContent::name>("name"),
        field<&BookContent::topic>("topic"),        field<&BookContent::times>("times"),
    };
    return Table;
}

} // namespace mirovo
