#pragma once

#include "app/shell/cells/ChoiceRow.h"

namespace mirovo {

/// The form of an education or a work record: two texts, for an education a degree, and the period. The service's
/// refusals are not shown; the form then stays as it is. Only of a new record whose answer got lost is the user told.
class RecordFormVC : public ViewController {
protected:
    struct Description {
        QString title;
        QString placeCaption;
        QString subjectCaption;
        bool hasDegree;
        /// A new record can't be deleted.
        bool isNew;
    };

    struct Values {
        /// The school or the company.
        QString place;
        /// The department or the position.
        QString subject;
        /// "2010-09-01－2014-07-01" or "2010-09-01－至今".
        QString period;
        QString degree = {};

        bool operator==(const Values&) const = default;
    };

    RecordFormVC(Description description, Values initial);

    /// Each sends once the service has done it, and the list of records knows.
    virtual Signal<Unit> save(const Values& values) = 0;
    virtual Signal<Unit> remove() = 0;

private:
    QString loadNibName() const override { return "RecordFormVC"; }
    void viewDidLoad() override;
    bool hasUnsavedChanges() const override { return values() != _initial; }
    Values values() const;
    void showPeriod(const QString& period);
    void updateSaveButton();
    void chooseDegree();
    void chooseDate(ChoiceRow& row);
    void setLast(bool isLast);
    bool isLast() const { return _lastButton->isSelected(); }
    /// The new record may have been added, and a second try would add it again.
    void reportLostAnswer(const Error& error);
    void finish(const Signal<Unit>& change);

    Outlet<Label> _placeLabel{this, "placeLabel"};
    Outlet<TextField> _placeField{this, "placeField"};
    Outlet<Label> _subjectLabel{this, "subjectLabel"};
    Outlet<TextField> _subjectField{this, "subjectField"};
    Outlet<View> _degreeView{this, "degreeView"};
    Outlet<ChoiceRow> _degreeRow{this, "degreeRow"};
    Outlet<ChoiceRow> _startRow{this, "startRow"};
    Outlet<ChoiceRow> _endRow{this, "endRow"};
    Outlet<Button> _lastButton{this, "lastButton"};
    Outlet<Button> _deleteButton{this, "deleteButton"};
    Button* _saveButton = nullptr;
    Description _description;
    Values _initial;
    Disposable _profileLoads;
};

} // namespace mirovo
