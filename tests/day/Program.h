#pragma once

#include <QProcess>
#include <functional>
#include <stdexcept>

namespace day {

/// Ends the day: after a step that went wrong the next ones say nothing.
struct Failure : std::runtime_error {
    explicit Failure(const QString& what) : std::runtime_error(what.toStdString()) {}
};

/// Asks again and again. Only a failure takes long, so the patience is that for a crowded machine.
void waitUntil(const QString& what, const std::function<bool()>& condition);

/// A process that writes into a file, and that ends with this one however that ends.
class Program {
public:
    Program(const QStringList& command, const QProcessEnvironment& environment,
            const QString& outputFile);
    ~Program();

    QString output() const;
    QString firstLine(const QString& pattern); // waits for one that fits
    void expectRunning();
    void expectCleanEnd(); // waits for it
    void stop();

private:
    bool isRunning();
    Failure ended() const;

    QProcess process_;
    QString outputFile_;
};

} // namespace day
