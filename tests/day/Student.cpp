/*
 * Plays a person at a desktop: it reads what the application shows as one line of JSON from a
 * local socket and answers through the display's mouse and keyboard. A look replaces last_, and
 * clicks take the window's origin and the count of inputs from there, so a look has to come before
 * them. What goes through send() returns once the application has counted the input, which keeps
 * the next step from overtaking it. The waiting is done by conditions that look again themselves.
 */
#include "day/Student.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocalSocket>
#include <QPainter>
#include <QRegularExpression>
#include <iostream>

using namespace std::chrono_literals;

namespace day {
namespace {

constexpr int leftButton = 1;
// To X11 a step of the wheel is a click of button 5, so scrolling can go through click() too.
constexpr int wheelDown = 5;
// In the window's coordinates; click() adds the origin.
constexpr QPoint middleOfWindow(187, 400);

/// The second of two clicks within this time isn't taken for what the first has brought there.
constexpr auto doubleClickTime = 400ms;

/// More than a bar that comes or goes, or a first picture, would make of a film that stands still.
constexpr int picturesOfAFilm = 12;

/// Empty while the application has no window.
QJsonObject ask(const QString& path) {
    // A new connection for one line. When it fails, closes or stays silent, the empty object reads
    // as window 0, no keyboard and no views.
    QLocalSocket socket;
    socket.connectToServer(path);
    while (!socket.canReadLine()) {
        if (!socket.waitForReadyRead()) return {};
    }
    return QJsonDocument::fromJson(socket.readLine()).object();
}

// A missing key gives an empty text, 0 or false. The four numbers are x, y, width and height.
Sight sightOf(const QJsonValue& told) {
    const auto place = [&](int index) { return told["place"][index].toInt(); };
    return {told["kind"].toString(),
            told["text"].toString(),
            {place(0), place(1), place(2), place(3)},
            told["moves"].toBool()};
}

} // namespace

// The whole text has to be equal, unlike with textWith(). The quotes are for the messages only.
Thing::Thing(const char* text)
    : Thing('"' + QString(text) + '"',
            [text = QString(text)](const Sight& sight) { return sight.text == text; }) {}

Thing textWith(const QString& pattern) {
    return {"a text with \"" + pattern + '"',
            [part = QRegularExpression(pattern)](const Sight& sight) {
                return sight.text.contains(part);
            }};
}

Thing view(const QString& kind) {
    return {"the " + kind, [kind](const Sight& sight) { return sight.kind == kind; }};
}

Thing iconAt(int x, int y) {
    return {QString("an icon at %1, %2").arg(x).arg(y), [x, y](const Sight& sight) {
                return sight.kind == "Button" && sight.text.isEmpty() && sight.place.contains(x, y);
            }};
}

std::optional<Sight> Student::Look::find(const Thing& thing) const {
    // The search runs from the end because the list goes from back to front. The result is a copy,
    // so it outlives the next look.
    const auto found = std::find_if(sights.rbegin(), sights.rend(), thing.fits);
    return found == sights.rend() ? std::nullopt : std::optional(*found);
}

bool Student::Look::isCalm() const {
    return takesTouches && !find(view("Busy")) && std::ranges::none_of(sights, &Sight::moves);
}

Student::Student(Desktop& desktop, Program& application, QString socket)
    : desktop_(desktop), application_(application), socket_(std::move(socket)) {
    // These waits also fill last_, so the first action already has an origin and a count of inputs
    // to start from.
    waitUntil("the window", [this] { return look().window != 0; });
    waitUntil("the window to get the keyboard", [this] { return look().hasKeyboard; });
}

Student& Student::tap(const Thing& thing) {
    // The order counts: isAtRest() renews last_ before find() reads it. When the wait is over,
    // last_ still has the thing, so the click can use its place without another check.
    waitUntil(thing.name + " to tap on",
              [&] { return doubleClick_.hasExpired() && isAtRest() && last_.find(thing); });
    click(last_.find(thing)->place.center(), leftButton, 1);
    // Counted from when the application has had the click, not from when it was sent.
    doubleClick_.setRemainingTime(doubleClickTime);
    return *this;
}

Student& Student::type(const Thing& field, const QString& text) {
    tap(field);
    desktop_.chooseLanguage(Desktop::Language::English);
    // One input for a character, so "hi" has to raise the count by two.
    send({"type", text}, int(text.size()));
    return *this;
}

Student& Student::compose(const Thing& field, const QString& letters, const QString& text) {
    if (!desktop_.hasInputMethod()) {
        std::cout << "Left out, as there is no ibus with libpinyin: she writes " << qPrintable(text)
                  << " in Chinese" << std::endl;
        // Without the input method the letters are what will stand in the field, so written() has
        // to give them.
        written_ = letters;
        return type(field, letters);
    }
    written_ = text;
    tap(field);
    desktop_.chooseLanguage(Desktop::Language::Chinese);
    // Goes past send(), as the sign of success is the proposed text and not a number of inputs.
    desktop_.xdotool({"type", letters});
    waitUntil("the input method to propose " + text, [&] { return look().composed == text; });
    return *this;
}

Student& Student::accept() {
    if (!desktop_.hasInputMethod()) return *this;
    desktop_.xdotool({"key", "space"});
    waitUntil("the input method to be done", [this] { return look().composed.isEmpty(); });
    return *this;
}

Student& Student::pressEnter() {
    send({"key", "Return"}, 1);
    return *this;
}

Student& Student::scrollTo(const Thing& thing, int wheelStepsAtOnce) {
    // The condition does the scrolling: a round at rest without the thing turns the wheel once
    // more and reports false, so that the next round judges a fresh look.
    waitUntil(thing.name + " to scroll into view", [&] {
        if (!isAtRest()) return false;
        if (last_.find(thing)) return true;
        click(middleOfWindow, wheelDown, wheelStepsAtOnce);
        return false;
    });
    return *this;
}

void Student::closeWindow() { desktop_.closeWindow(last_.window); }

Student& Student::see(const Thing& thing) {
    waitUntil(thing.name, [&] { return look().find(thing).has_value(); });
    return *this;
}

Student& Student::watch(const Thing& screen) {
    QList<QImage> pictures;
    see(screen);
    waitUntil("a moving picture in " + screen.name, [&] {
        const auto sight = look().find(screen);
        // last_ is the look that find() has just used, so both speak of the same moment.
        if (!sight || !last_.isCalm()) return false;
        const auto picture = pictureOf(*sight);
        // Only pictures that differ from those kept so far count, so a film that hangs after
        // eleven keeps the wait going.
        if (!pictures.contains(picture)) pictures << picture;
        return pictures.size() >= picturesOfAFilm;
    });
    return *this;
}

QStringList Student::lastSeenTexts() const {
    QStringList texts;
    for (const auto& sight : last_.sights) {
        if (!sight.text.isEmpty()) texts << sight.text;
    }
    return texts;
}

const Student::Look& Student::look() {
    // Checked first, as an application that has gone would otherwise read like one without a
    // window.
    application_.expectRunning();
    const auto told = ask(socket_);
    // The values follow the order of the fields in Look. The sights start empty and are added
    // below.
    last_ = {told["window"].toInteger(),
             {told["x"].toInt(), told["y"].toInt()},
             told["hasKeyboard"].toBool(),
             told["takesTouches"].toBool(),
             told["inputs"].toInt(),
             told["composed"].toString(),
             {}};
    for (const auto& each : told["views"].toArray()) last_.sights << sightOf(each);
    return last_;
}

bool Student::isAtRest() {
    // This has to be a copy, because the second look overwrites last_. Only number and places of
    // the sights are compared, so a clock that changes its text doesn't disturb the rest.
    const Look before = look();
    return before.isCalm() && look().isCalm() &&
           std::ranges::equal(before.sights, last_.sights, {}, &Sight::place, &Sight::place);
}

/// As the display has it, without what moves also when no film does: clock, slider and indicator.
QImage Student::pictureOf(const Sight& screen) const {
    auto picture = desktop_.picture();
    QPainter painter(&picture);
    // The picture is of the display but the places are in the window, so painting and cutting both
    // shift by the origin.
    painter.translate(last_.origin);
    for (const auto& sight : last_.sights) {
        if (!sight.text.isEmpty() || sight.kind == "Slider" || sight.kind == "ActivityIndicator")
            painter.fillRect(sight.place, Qt::black);
    }
    painter.end();
    return picture.copy(screen.place.translated(last_.origin));
}

void Student::click(const QPoint& at, int button, int times) {
    const auto to = last_.origin + at;
    const auto command = QString("mousemove %1 %2 click --delay 1 --repeat %3 %4");
    // With the origin at (100, 50), five steps in the middle of the window become "mousemove 287
    // 450 click --delay 1 --repeat 5 5".
    send(command.arg(to.x()).arg(to.y()).arg(times).arg(button).split(' '), times);
}

void Student::send(const QStringList& command, int inputs) {
    // Fixed before the command goes out, since the looks in the wait below overwrite last_.inputs.
    const int expected = last_.inputs + inputs;
    desktop_.xdotool(command);
    waitUntil("the application to get: " + command.join(' '),
              [&] { return look().inputs >= expected; });
}

} // namespace day
