#pragma once

#include <QDeadlineTimer>
#include <QRect>
#include <optional>

#include "day/Desktop.h"

namespace day {

/// A view that can be seen, as the plug-in tells it (Onlooker.cpp).
struct Sight {
    QString kind;
    QString text;
    QRect place; // in the window
    bool moves = false;
};

/// What the student looks for. A text stands for itself; of several that fit, the front one counts.
struct Thing {
    Thing(const char* text);
    Thing(QString name, std::function<bool(const Sight&)> fits)
        : name(std::move(name)), fits(std::move(fits)) {}

    QString name;
    std::function<bool(const Sight&)> fits;
};
Thing textWith(const QString& pattern); // a regular expression
Thing view(const QString& kind);        // by the name of its class
Thing iconAt(int x, int y);             // a button without a text

/// Sits before a running application. Each action waits until what it needs is there and the screen
/// is at rest, goes through the display's mouse and keyboard, and ends when the application has had
/// it.
class Student {
public:
    Student(Desktop& desktop, Program& application, QString socket);

    Student& tap(const Thing& thing);
    /// ASCII only: for other characters the keyboard's layout would change under the application.
    Student& type(const Thing& field, const QString& text);
    /// Chinese by its letters, until the input method proposes the text; it isn't accepted yet.
    /// Without an input method it stays letters.
    Student& compose(const Thing& field, const QString& letters, const QString& text);
    const QString& written() const { return written_; } // what she composed last
    Student& accept();
    Student& pressEnter();
    Student& scrollTo(const Thing& thing, int wheelStepsAtOnce = 5); // downwards
    void closeWindow();

    Student& see(const Thing& thing);
    Student& watch(const Thing& screen); // until its picture has been seen to move
    QStringList lastSeenTexts() const;

private:
    struct Look {
        qint64 window = 0;
        QPoint origin; // on the display
        bool hasKeyboard = false;
        bool takesTouches = false;
        int inputs = 0;
        QString composed;    // what the input method proposes
        QList<Sight> sights; // from back to front

        std::optional<Sight> find(const Thing& thing) const;
        bool isCalm() const;
    };

    const Look& look();
    bool isAtRest();
    QImage pictureOf(const Sight& screen) const;
    void click(const QPoint& at, int button, int times);
    void send(const QStringList& command, int inputs);

    Desktop& desktop_;
    Program& application_;
    QString socket_;
    Look last_;
    QString written_;
    QDeadlineTimer doubleClick_; // until then another tap would be its second half
};

} // namespace day
