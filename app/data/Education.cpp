#include "app/data/Education.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields Education::fields() const {
    static constexpr Field Table[] = {
        required<&Education::educationId>("id"),      field<&Education::userId>("user_id"),
        field<&Education::college>("school"),         field<&Education::academy>("departments"),
        field<&Education::degree>("record"),          field<&Education::educationTime>("time"),
        field<&Education::createTime>("create_time"), field<&Education::updateTime>("update_time"),
    };
    return Table;
}

Signal<Ref<Education>> Education::addEducationWithCollege(const QString& college, const QString& academy,
                                                          const QString& degree, const QString& educationTime) {
    return api::XKApiEducationCreate(college, academy, degree, educationTime).withSent().toSaved<Education>();
}

Signal<Ref<Education>> Education::editEducationWithCollege(const QString& college, const QString& academy,
                                                           const QString& degree, const QString& educationTime) {
    return api::XKApiEducationUpdate(educationId(), college, academy, degree, educationTime)
        .withSent()
        .savedInto(refTo(this));
}

Signal<QJsonValue> Education::deleteEducation() const {
    return api::XKApiEducationDelete(educationId());
}

} // namespace mirovo
