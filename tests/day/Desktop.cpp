#include "day/Desktop.h"

#include <QDateTime>
#include <QDir>

// Last, as it defines words that Qt uses.
#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace day {
namespace {

constexpr int width = 1024; // the window lies down for a film in full screen
constexpr int height = 768;

} // namespace

struct Desktop::Connection {
    explicit Connection(const QString& name) : display(XOpenDisplay(qPrintable(name))) {
        if (!display) throw Failure("no connection to the display " + name);
    }
    ~Connection() { XCloseDisplay(display); }

    Display* const display;
};

Desktop::Desktop(const QString& folder) : folder_(folder) {
    QDir(folder).mkdir("home");
    environment_.insert("PATH", qEnvironmentVariable("PATH"));
    environment_.insert("LANG", "C.UTF-8");
    environment_.insert("HOME", folder + "/home");
    environment_.insert("XDG_RUNTIME_DIR", folder);
    environment_.insert("TMPDIR", folder);
    // The display has no graphics card, also where the machine has one.
    environment_.insert("QT_QUICK_BACKEND", "software");
    // A zone in which it is ten in the morning: no midnight changes the lists under her hands.
    environment_.insert("TZ",
                        QString("DAY%1").arg(QDateTime::currentDateTimeUtc().time().hour() - 10));
    // Left unset, these would have the libraries look for a server, or start one that stays.
    environment_.insert("DBUS_SESSION_BUS_ADDRESS", "unix:path=" + folder + "/no-bus");
    environment_.insert("PULSE_SERVER", "unix:" + folder + "/no-sound");
    environment_.insert("ALSA_CONFIG_PATH", "/dev/null");

    server_ = start("display", {"Xvfb", "-displayfd", "1", "-nolisten", "tcp", "-noreset",
                                "-screen", "0", QString("%1x%2x24").arg(width).arg(height)});
    const auto name = ":" + server_->firstLine("\\d+");
    environment_.insert("DISPLAY", name);
    connection_ = std::make_unique<Connection>(name);
    XAutoRepeatOff(connection_->display); // on a crowded machine a key may stay down for long
    XSync(connection_->display, False);

    windowManager_ =
        start("window-manager", {"openbox", "--sm-disable", "--startup", "echo ready"});
    windowManager_->firstLine("ready");
    if (QFile::exists("/usr/share/ibus/component/libpinyin.xml")) startInputMethod();
}

Desktop::~Desktop() = default;

void Desktop::startInputMethod() {
    environment_.insert("QT_IM_MODULE", "ibus");
    environment_.insert("IBUS_ADDRESS_FILE", folder_ + "/ibus-address"); // on any machine
    environment_.insert("GSETTINGS_BACKEND", "memory");
    inputMethod_ = start("input-method", {"ibus-daemon", "--panel", "disable", "--emoji-extension",
                                          "disable", "--config", "/usr/libexec/ibus-memconf"});
    chooseLanguage(Language::English);
}

std::unique_ptr<Program> Desktop::start(const QString& name, const QStringList& command,
                                        const QMap<QString, QString>& variables) const {
    auto environment = environment_;
    for (const auto& [key, value] : variables.asKeyValueRange()) environment.insert(key, value);
    return std::make_unique<Program>(command, environment, folder_ + "/" + name + ".txt");
}

void Desktop::xdotool(const QStringList& arguments) const {
    start("xdotool", QStringList("xdotool") + arguments)->expectCleanEnd();
}

/// Only asking tells whether it was chosen: the command fails also when it has done it.
void Desktop::chooseLanguage(Language language) {
    if (!inputMethod_ || std::exchange(language_, language) == language) return;
    const auto* engine = language == Language::English ? "xkb:us::eng" : "libpinyin";
    start("language",
          {"sh", "-c", "until [ \"$(ibus engine)\" = $0 ]; do ibus engine $0; sleep 0.1; done",
           engine})
        ->expectCleanEnd();
}

void Desktop::closeWindow(unsigned long window) const {
    auto* display = connection_->display;
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = long(XInternAtom(display, "WM_DELETE_WINDOW", False));
    XSendEvent(display, window, False, NoEventMask, &event);
    XSync(display, False);
}

QImage Desktop::picture() const {
    auto* display = connection_->display;
    XImage* image =
        XGetImage(display, DefaultRootWindow(display), 0, 0, width, height, AllPlanes, ZPixmap);
    auto picture = QImage(reinterpret_cast<const uchar*>(image->data), width, height,
                          image->bytes_per_line, QImage::Format_RGB32)
                       .convertToFormat(QImage::Format_RGB888);
    XDestroyImage(image);
    return picture;
}

} // namespace day
