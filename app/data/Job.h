#pragma once

#include "app/base/Model.h"

namespace mirovo {

/// One entry of a user's working life. No method changes the list of the `User` that holds it.
class Job : public Model {
public:
    Property<QString> jobId;
    Property<QString> userId;
    Property<QString> company;
    Property<QString> role;
    Property<QString> jobTime; ///< The period, as text.
    Property<QDateTime> createTime;
    Property<QDateTime> updateTime;

    static Signal<Ref<Job>> addJobWithCompany(const QString& company, const QString& role, const QString& jobTime);
    Signal<Ref<Job>> editJobWithCompany(const QString& company, const QString& role, const QString& jobTime);
    Signal<bool> deleteJob() const;

    Fields fields() const override;
};

} // namespace mirovo
