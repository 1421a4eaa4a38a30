#include "app/data/Focus.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields Focus::fields() const {
    static constexpr Field Table[] = {
        required<&Focus::focusId>("id"), required<&Focus::title>("title"), required<&Focus::photoUrl>("upfile"),
        required<&Focus::link>("link"),  required<&Focus::type>("type"),
    };
    return Table;
}

Signal<Refs<Focus>> Focus::focus() {
    return api::XKApiFocusIndex().toList<Focus>();
}

} // namespace mirovo
