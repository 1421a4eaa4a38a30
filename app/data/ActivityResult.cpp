#include "app/data/ActivityResult.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields ActivityResult::fields() const {
    static constexpr Field Table[] = {
        field<&ActivityResult::activityId>("id"),
        field<&ActivityResult::involved>("user_counts"),
        field<&ActivityResult::endTime>("end_time"),
        field<&ActivityResult::luckyList>("wins"),
    };
    return Table;
}

Signal<Ref<ActivityResult>> ActivityResult::activityResult(const QString& activityId) {
    return api::XKApiActivityResult(activityId).toModel<ActivityResult>();
}

} // namespace mirovo
