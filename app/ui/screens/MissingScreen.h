#pragma once

#include "app/ui/screens/ViewController.h"

namespace mirovo {

/// Stands in for a screen that nobody has registered, and says so.
class MissingScreen : public ViewController {
public:
    explicit MissingScreen(QString name);

    const QString& name() const { return _name; }

private:
    void viewDidLoad() override;

    QString _name;
};

} // namespace mirovo
