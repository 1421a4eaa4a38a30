#include "app/profile/records/Record.h"

#include "app/base/Combine.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

namespace {

template <class... Parts>
Signal<QString> joined(const QString& separator, const Parts&... parts) {
    return combineLatest(parts.signal()...).map([separator](const typename Parts::Value&... texts) {
        return joinPresent({texts...}, separator);
    });
}

} // namespace

QString Record::kindName() const {
    return std::holds_alternative<Ref<Job>>(_entry) ? "工作经历" : "教育经历";
}

QString Record::place() const {
    const auto* job = std::get_if<Ref<Job>>(&_entry);
    return job ? (*job)->company() : std::get<Ref<Education>>(_entry)->college();
}

Signal<QString> Record::details(const QString& separator) const {
    if (const auto* job = std::get_if<Ref<Job>>(&_entry))
        return joined(separator, (*job)->jobTime, (*job)->role);
    const Education& education = *std::get<Ref<Education>>(_entry);
    return joined(separator, education.educationTime, education.academy, education.degree);
}

} // namespace mirovo
