#include "app/data/Job.h"

#include "app/data/api/Endpoints.h"

namespace mirovo {

Fields Job::fields() const {
    static constexpr Field Table[] = {
        required<&Job::jobId>("id"),
        field<&Job::userId>("user_id"),
        field<&Job::company>("company"),
        field<&Job::role>("position"),
        field<&Job::jobTime>("time"),
        field<&Job::createTime>("create_time"),
        field<&Job::updateTime>("update_time"),
    };
    return Table;
}

Signal<Ref<Job>> Job::addJobWithCompany(const QString& company, const QString& role, const QString& jobTime) {
    return api::XKApiJobCreate(company, role, jobTime).withSent().toSaved<Job>();
}

Signal<Ref<Job>> Job::editJobWithCompany(const QString& company, const QString& role, const QString& jobTime) {
    return api::XKApiJobUpdate(jobId(), company, role, jobTime).withSent().savedInto(refTo(this));
}

Signal<bool> Job::deleteJob() const {
    return api::XKApiJobDelete(jobId()).toYes();
}

} // namespace mirovo
