#pragma once

#include "app/ui/screens/ViewController.h"

namespace mirovo {

/// Stands in for a screen that nobody has registered, and says so. It keeps whatever is handed to it.
class MissingScreen : public ViewController {
public:
    explicit MissingScreen(QString name);

    const QString& name() const { return _name; }
    /// In the order in which they came.
    const std::vector<std::pair<QString, std::any>>& values() const { return _values; }
    void setValue(const QString& key, const std::any& value) override { _values.emplace_back(key, value); }

private:
    void viewDidLoad() override;

    QString _name;
    std::vector<std::pair<QString, std::any>> _values;
};

} // namespace mirovo
