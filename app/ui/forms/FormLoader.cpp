#include "app/ui/forms/FormLoader.h"

#include "app/ui/forms/FormError.h"
#include "app/ui/forms/Registry.h"
#include "app/ui/views/Styled.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QScopedValueRollback>
#include <QUiLoader>

namespace mirovo {

namespace {

const QString formFolder = ":/forms/";

class Builder : public QUiLoader {
public:
    QList<QWidget*> build(QFile& file, QWidget& root) {
        _root = &root;
        const bool loaded = load(&file);
        QList<QWidget*> widgets = std::exchange(_widgets, {});
        if (_failure)
            std::rethrow_exception(std::exchange(_failure, {}));
        if (!loaded)
            throw FormError(errorString());
        return widgets;
    }

    QWidget* createWidget(const QString& className, QWidget* parent, const QString& name) override {
        QWidget* widget = _widgets.isEmpty() ? _root : make(className);
        if (widget != _root)
            widget->setParent(parent);
        widget->setObjectName(name);
        _widgets << widget;
        return widget;
    }

private:
    // Qt's loader is not written for exceptions, so a failure waits until it is through.
    QWidget* make(const QString& className) {
        try {
            return Registry::makeView(className).release();
        } catch (const FormError&) {
            _failure = std::current_exception();
            return new QWidget;
        }
    }

    QWidget* _root = nullptr;
    QList<QWidget*> _widgets;
    std::exception_ptr _failure;
};

/// A builder that is not at work: a form may hold a view with a form of its own.
Builder& builderAt(qsizetype depth) {
    static QList<Builder*> builders;
    if (depth == builders.size()) {
        // A new loader would load every Designer plugin on the machine, which takes longer than the app's start.
        const QStringList paths = QCoreApplication::libraryPaths();
        QCoreApplication::setLibraryPaths({});
        builders << new Builder;
        QCoreApplication::setLibraryPaths(paths);
        builders.last()->setParent(QCoreApplication::instance());
        builders.last()->setTranslationEnabled(false);
    }
    return *builders[depth];
}

void applyProperties(QWidget& widget) {
    static const QByteArrayList readElsewhere{"action", "collection"};
    auto* styled = dynamic_cast<Styled*>(&widget);
    for (const QByteArray& name : widget.dynamicPropertyNames()) {
        if (name.startsWith('_') || readElsewhere.contains(name))
            continue;
        if (!styled || !styled->setFormProperty({name, widget.property(name)}))
            throw FormError(QString("%1 has no property %2").arg(widget.objectName(), name));
        widget.setProperty(name, {});
    }
}

} // namespace

bool hasForm(const QString& name) {
    return QFile::exists(formFolder + name + ".ui");
}

QStringList formNames() {
    return QDir(formFolder).entryList().replaceInStrings(".ui", "");
}

QList<QWidget*> buildForm(const QString& name, QWidget& root) {
    QFile file(formFolder + name + ".ui");
    if (!file.open(QIODevice::ReadOnly))
        throw FormError("there is no such form");

    static qsizetype depth = 0;
    Builder& builder = builderAt(depth);
    const QScopedValueRollback deeper(depth, depth + 1);
    const QList<QWidget*> widgets = builder.build(file, root);
    for (QWidget* widget : widgets) {
        applyProperties(*widget);
        if (widget->objectName() == "extraViews")
            widget->hide();
    }
    return widgets;
}

} // namespace mirovo
