#include "app/data/Comment.h"

#include "app/base/Mapper.h"

namespace mirovo {

Fields Comment::fields() const {
    static constexpr Field Table[] = {
        required<&Comment::commentId>("id"),        field<&Comment::star>("star"), field<&Comment::content>("content"),
        field<&Comment::createTime>("create_time"), field<&Comment::user>("user"),
    };
    return Table;
}

} // namespace mirovo
