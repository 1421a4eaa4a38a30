#pragma once

#include "app/base/Model.h"

namespace mirovo {

/// Where a paged list stands.
class Page : public Model {
public:
    qint64 currentPage = 0; ///< Counted from 0, while requests count from 1.
    qint64 totalPages = 0;
    qint64 totalItems = 0;

    /// The number to ask for next; none after the last page.
    std::optional<int> nextPageNum() const;

    Fields fields() const override;
};

} // namespace mirovo
