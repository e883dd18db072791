/*
 * Runs a program as a child process whose output goes to a file, and waits for it by looking again
 * and again, since no event loop runs to report changes. A caller can read a line with firstLine()
 * while the program runs, then end it with stop() or await its own end with expectCleanEnd(). A
 * failed start, an unexpected end or a wait that takes too long is thrown as a Failure.
 */
#include "day/Program.h"

#include <sys/prctl.h>
#include <unistd.h>

#include <QDeadlineTimer>
#include <QFile>
#include <QRegularExpression>
#include <csignal>
#include <thread>

using namespace std::chrono_literals;

namespace day {

void waitUntil(const QString& what, const std::function<bool()>& condition) {
    for (const QDeadlineTimer patience(90s); !condition(); std::this_thread::sleep_for(20ms)) {
        if (patience.hasExpired()) throw Failure("waited in vain for " + what);
    }
}

Program::Program(const QStringList& command, const QProcessEnvironment& environment,
                 const QString& outputFile)
    : outputFile_(outputFile) {
    process_.setProcessEnvironment(environment);
    process_.setProcessChannelMode(QProcess::MergedChannels);
    process_.setStandardOutputFile(outputFile);
    // Runs in the child before the program is loaded. If the parent died before prctl() took
    // effect, no signal would come, so the child compares its parent with the id captured earlier.
    process_.setChildProcessModifier([parent = getpid()] {
        prctl(PR_SET_PDEATHSIG, SIGTERM); // not SIGKILL: the display has its socket to remove
        if (getppid() != parent) _exit(1);
    });
    process_.start(command.first(), command.mid(1));
    if (!process_.waitForStarted(-1))
        throw Failure(command.first() + " doesn't start: " + process_.errorString());
}

Program::~Program() { stop(); }

QString Program::output() const {
    QFile file(outputFile_);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

QString Program::firstLine(const QString& pattern) {
    // The newline lets only a complete line match: with half an address in the file, the wait goes
    // on.
    const QRegularExpression line("^(" + pattern + ")\n", QRegularExpression::MultilineOption);
    waitUntil("the first line of " + process_.program(), [&] {
        expectRunning();
        return output().contains(line);
    });
    return line.match(output()).captured(1);
}

void Program::expectRunning() {
    if (!isRunning()) throw ended();
}

void Program::expectCleanEnd() {
    waitUntil("the end of " + process_.program(), [this] {
        process_.waitForFinished(100);
        return !isRunning();
    });
    if (process_.exitStatus() != QProcess::NormalExit || process_.exitCode() != 0) throw ended();
}

void Program::stop() {
    if (!isRunning()) return;
    process_.terminate();
    if (process_.waitForFinished()) return;
    process_.kill();
    process_.waitForFinished();
}

bool Program::isRunning() {
    process_.waitForFinished(0); // there is no main loop to notice it
    return process_.state() == QProcess::Running;
}

Failure Program::ended() const {
    const auto* how = process_.exitStatus() == QProcess::NormalExit ? "code" : "signal";
    return Failure(
        QString("%1 ended with %2 %3, after it wrote:\n%4")
            .arg(process_.program(), how, QString::number(process_.exitCode()), output()));
}

} // namespace day
