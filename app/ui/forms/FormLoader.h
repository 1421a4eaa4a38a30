#pragma once

#include <QList>
#include <QWidget>

namespace mirovo {

// Every .ui file under app/ is a resource, known by its name without folder and ending.

bool hasForm(const QString& name);
QStringList formNames();

/// Builds a form into `root`, and returns its widgets in the form's order. Qt's basic classes become the app's
/// controls, any other class is a registered view, and the child "extraViews" is hidden: it holds the views that code
/// puts elsewhere. Throws FormError at an unknown class or property.
QList<QWidget*> buildForm(const QString& name, QWidget& root);

} // namespace mirovo
