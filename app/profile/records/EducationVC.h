#pragma once

#include "app/shell/bases/StaticTableViewController.h"

namespace mirovo {

/// The logged-in user's education or work records, and the ways to add and edit them. What the forms report goes
/// into the user's own list.
class EducationVC : public StaticTableViewController {
public:
    enum class ExperienceType { Education, Work };

    explicit EducationVC(ExperienceType type) : _type(type) {}

private:
    void viewDidLoad() override;
    void viewWillAppear() override { showRecords(); }
    double heightForHeaderInSection(int /*section*/) override { return 15; }
    void showRecords();

    ExperienceType _type;
};

} // namespace mirovo
