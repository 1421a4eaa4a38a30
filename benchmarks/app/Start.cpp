#include "benchmarks/app/Start.h"

#include "app/main/program/Program.h"
#include "app/shell/launch/MainVC.h"
#include "benchmarks/support/Report.h"

#include <QApplication>
#include <QFile>
#include <QProcess>

#include <iostream>

namespace mirovo {

namespace {

constexpr int Starts = 9;

double residentMegabytes() {
    QFile status("/proc/self/status");
    status.open(QFile::ReadOnly);
    return QString(status.readAll()).section("VmRSS:", 1).section("kB", 0, 0).toDouble() / 1024;
}

class PaintWatch : public QObject {
    bool eventFilter(QObject* receiver, QEvent* event) override {
        if (event->type() != QEvent::Paint)
            return false;
        // Posted, so that the frame is whole by then.
        if (!std::exchange(_hasPainted, true))
            MainQueue::post([] { std::cout << "painted" << std::endl; });
        if (dynamic_cast<TabBar*>(receiver)) {
            MainQueue::post([] {
                std::cout << residentMegabytes() << std::endl;
                QApplication::quit();
            });
        }
        return false;
    }

    bool _hasPainted = false;
};

QByteArray nextLine(QProcess& app) {
    while (!app.canReadLine())
        if (!app.waitForReadyRead())
            throw std::runtime_error("the app did not come up: " + app.readAllStandardError().toStdString());
    return app.readLine().trimmed();
}

} // namespace

int runAndReportStart() {
    PaintWatch watch;
    qApp->installEventFilter(&watch);
    Program program;
    return program.launch() ? QApplication::exec() : 1;
}

void measureStart() {
    std::vector<double> firstScreen, tabs, memory;
    for (int start = 0; start < Starts; ++start) {
        QProcess app;
        const bench::Stopwatch stopwatch;
        app.start(QCoreApplication::applicationFilePath(), {BeTheApp.data()});
        nextLine(app);
        firstScreen.push_back(stopwatch.milliseconds());
        memory.push_back(nextLine(app).toDouble());
        tabs.push_back(stopwatch.milliseconds());
        app.waitForFinished();
    }
    bench::report("app.start_to_first_screen", bench::percentile(firstScreen, 0.5), "ms", bench::atMost(400));
    bench::report("app.start_to_signed_in_tabs", bench::percentile(tabs, 0.5), "ms", bench::atMost(500));
    bench::report("app.memory_at_tabs", bench::percentile(memory, 0.5), "MB", bench::atMost(90));
}

} // namespace mirovo
