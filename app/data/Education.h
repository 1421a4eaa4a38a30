#pragma once

#include "app/base/Model.h"

namespace mirovo {

/// One entry of a user's education. No method changes the list of the `User` that holds it.
class Education : public Model {
public:
    Property<QString> educationId;
    Property<QString> userId;
    Property<QString> college;
    Property<QString> academy; ///< The department.
    Property<QString> degree;
    Property<QString> educationTime; ///< The period, as text.
    Property<QDateTime> createTime;
    Property<QDateTime> updateTime;

    static Signal<Ref<Education>> addEducationWithCollege(const QString& college, const QString& academy,
                                                          const QString& degree, const QString& educationTime);
    Signal<Ref<Education>> editEducationWithCollege(const QString& college, const QString& academy,
                                                    const QString& degree, const QString& educationTime);
    Signal<QJsonValue> deleteEducation() const;

    Fields fields() const override;
};

} // namespace mirovo
