#pragma once

#include "app/data/Schedule.h"
#include "app/topics/booking/MeetingTermsView.h"

namespace mirovo {

/// The form with which a host adds a time slot to a topic, or changes one.
class TopicShareTimeTableVC : public ViewController {
public:
    /// Without a `schedule` it adds one.
    explicit TopicShareTimeTableVC(QString topicId = {}, Ref<Schedule> schedule = {});

private:
    void viewDidLoad() override;
    bool hasUnsavedChanges() const override;
    void choosePlaces();
    void save();

    Outlet<MeetingTermsView> _termsView{this, "termsView"};
    Outlet<ChoiceRow> _placesRow{this, "placesRow"};
    QString _topicId;
    Ref<Schedule> _schedule;
};

} // namespace mirovo
