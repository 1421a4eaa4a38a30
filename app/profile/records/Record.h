#pragma once

#include "app/data/Education.h"
#include "app/data/Job.h"

#include <variant>

namespace mirovo {

/// One entry of a user's education or of their working life.
class Record {
public:
    explicit Record(Ref<Education> education) : _entry(std::move(education)) {}
    explicit Record(Ref<Job> job) : _entry(std::move(job)) {}

    /// The first of the list, or an empty one.
    template <class Entry>
    static Record firstOf(const Refs<Entry>& entries) {
        return Record(entries.empty() ? std::make_shared<Entry>() : entries.front());
    }

    /// "教育经历" or "工作经历".
    QString kindName() const;
    /// The school or the company.
    QString place() const;
    /// The period and what the user did there, now and after every change. What is missing is left out.
    Signal<QString> details(const QString& separator) const;

private:
    std::variant<Ref<Education>, Ref<Job>> _entry;
};

} // namespace mirovo
