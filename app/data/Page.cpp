#include "app/data/Page.h"

#include "app/base/Mapper.h"

namespace mirovo {

Fields Page::fields() const {
    static constexpr Field Table[] = {
        required<&Page::currentPage>("currentPage"),
        required<&Page::totalPages>("pageCount"),
        required<&Page::totalItems>("itemCount"),
    };
    return Table;
}

std::optional<int> Page::nextPageNum() const {
    const int current = Number(currentPage).toInt();
    if (current >= std::numeric_limits<int>::max() - 1 || current + 1 >= totalPages)
        return {};
    return current + 2;
}

} // namespace mirovo
