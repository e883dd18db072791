#pragma once

#include <QString>

/// What the monkey has done. The last steps are printed when the process dies or hangs.
namespace journal {

void start();
void step(const QString& what); // on the screen in front
int steps();

/// A fault that the process survives, as is every warning of Qt. Each is told once.
void fault(const QString& what);

/// How often each class of screen was in front.
void printScreens();

QString frontScreen(); // the name of its class

} // namespace journal
