#include "app/profile/records/EducationVC.h"

#include "app/profile/records/Record.h"
#include "app/profile/records/RecordFormVC.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/ItemCell.h"

namespace mirovo {

namespace {

const QString& idOf(const Education& education) {
    return education.educationId();
}

const QString& idOf(const Job& job) {
    return job.jobId();
}

enum class Change { Save, Delete };

/// Changes the logged-in user's list. Records are known by their id, since a profile that has been fetched meanwhile
/// brought new objects.
template <class Entry>
void changeOwn(Property<Refs<Entry>> User::*list, Change change, const Ref<Entry>& entry) {
    const Ref<User>& user = ModelCenter::sharedCenter().loginUser();
    if (!user)
        return;
    ((*user).*list).update([&](Refs<Entry>& entries) {
        const auto place = std::ranges::find(entries, idOf(*entry), [](const Ref<Entry>& each) { return idOf(*each); });
        if (change == Change::Delete && place != entries.end())
            entries.erase(place);
        else if (change == Change::Save && place != entries.end())
            *place = entry;
        else if (change == Change::Save)
            entries.push_back(entry);
    });
}

/// A record can be changed again only by its id. Where the service hasn't told that, the profile does.
template <class Entry>
Signal<Unit> identified(const Ref<Entry>& added) {
    const Ref<User>& user = ModelCenter::sharedCenter().loginUser();
    return user && idOf(*added).isEmpty() ? user->userInfo().toUnit().orElse({}) : Signal<Unit>::just({});
}

/// Without a record it creates one.
class NewEducationVC : public RecordFormVC {
public:
    explicit NewEducationVC(Ref<Education> education = {})
        : RecordFormVC({education ? "编辑教育经历" : "创建教育经历", "学校", "院系", true, !education},
                       valuesOf(orEmpty(education))),
          _education(std::move(education)) {}

private:
    static Values valuesOf(const Education& education) {
        return {education.college(), education.academy(), education.educationTime(), education.degree()};
    }

    Signal<Unit> save(const Values& values) override {
        if (_education)
            return _education->editEducationWithCollege(values.place, values.subject, values.degree, values.period)
                .onValue(std::bind_front(&changeOwn<Education>, &User::educations, Change::Save))
                .toUnit();
        return Education::addEducationWithCollege(values.place, values.subject, values.degree, values.period)
            .onValue(
                [](const Ref<Education>& added) { ModelCenter::sharedCenter().addEducationVCSignal.execute(added); })
            .flatMap(&identified<Education>);
    }

    Signal<Unit> remove() override {
        return _education->deleteEducation().toUnit().onValue(
            [this] { ModelCenter::sharedCenter().deleteEducationVCSignal.execute(_education); });
    }

    Ref<Education> _education;
};

/// Without a record it creates one.
class WorkExperienceVC : public RecordFormVC {
public:
    explicit WorkExperienceVC(Ref<Job> job = {})
        : RecordFormVC({job ? "编辑工作经历" : "创建工作经历", "公司", "职位", false, !job}, valuesOf(orEmpty(job))),
          _job(std::move(job)) {}

private:
    static Values valuesOf(const Job& job) { return {job.company(), job.role(), job.jobTime()}; }

    Signal<Unit> save(const Values& values) override {
        if (_job)
            return _job->editJobWithCompany(values.place, values.subject, values.period)
                .onValue(std::bind_front(&changeOwn<Job>, &User::jobs, Change::Save))
                .toUnit();
        return Job::addJobWithCompany(values.place, values.subject, values.period)
            .onValue([](const Ref<Job>& added) { ModelCenter::sharedCenter().addJobSignal.execute(added); })
            .flatMap(&identified<Job>);
    }

    Signal<Unit> remove() override {
        return _job->deleteJob().toUnit().onValue(
            [this] { ModelCenter::sharedCenter().deleteJobSignal.execute(_job); });
    }

    Ref<Job> _job;
};

MIROVO_REGISTER(NewEducationVC);
MIROVO_REGISTER(WorkExperienceVC);

/// Fills the two slots through which a form reports to the user's list.
template <class Entry>
void keepUpToDate(ViewController& screen, Property<Refs<Entry>> User::*list, CommandSlot<Ref<Entry>>& added,
                  CommandSlot<Ref<Entry>>& deleted) {
    fillWhileAlive(screen, added, std::bind_front(&changeOwn<Entry>, list, Change::Save));
    fillWhileAlive(screen, deleted, std::bind_front(&changeOwn<Entry>, list, Change::Delete));
}

/// The form keeps the list, to which it reports: the user may leave both before the service has answered.
void openForm(ViewController& list, const ScreenPtr& form) {
    form->addDisposable(Disposable([kept = list.shared_from_this()] {}));
    list.push(form);
}

template <class Form, class Entry>
std::vector<TableViewModel::Entry> rowsOf(StaticTableViewController& screen, const Refs<Entry>& entries) {
    std::vector<TableViewModel::Entry> rows;
    for (const Ref<Entry>& entry : entries) {
        const Row row = NINibCellObject::objectWithNib("TextTextArrowCellCell", Record(entry));
        rows.insert(rows.end(), {"", screen.actions().attachToObject(
                                         row, [&screen, entry] { openForm(screen, loadFromNibFile<Form>(entry)); })});
    }
    return rows;
}

} // namespace

void EducationVC::viewDidLoad() {
    StaticTableViewController::viewDidLoad();
    setTitle(_type == ExperienceType::Work ? "工作经历" : "教育经历");
    tableView->setSeparatorColor(theme::Clear);

    ModelCenter& center = ModelCenter::sharedCenter();
    keepUpToDate(*this, &User::educations, center.addEducationVCSignal, center.deleteEducationVCSignal);
    keepUpToDate(*this, &User::jobs, center.addJobSignal, center.deleteJobSignal);
    fillWhileShown(*this, center.addEducationSignal, [this] {
        _type == ExperienceType::Work ? openForm(*this, loadFromNibFile<WorkExperienceVC>())
                                      : openForm(*this, loadFromNibFile<NewEducationVC>());
    });
    // A form's answer may come after the user has gone back.
    center.followLoginUser(&User::educations).skip(1).subscribe(bag(), [this] { showRecords(); });
    center.followLoginUser(&User::jobs).skip(1).subscribe(bag(), [this] { showRecords(); });
}

void EducationVC::showRecords() {
    const User& user = orEmpty(ModelCenter::sharedCenter().loginUser());
    auto rows = _type == ExperienceType::Work ? rowsOf<WorkExperienceVC>(*this, user.jobs())
                                              : rowsOf<NewEducationVC>(*this, user.educations());
    rows.emplace_back(NINibCellObject::objectWithNib("ButtonCell", "添加更多" + title()));
    setDataSource(makeModel(rows));
    tableView->reloadData();
}

} // namespace mirovo
