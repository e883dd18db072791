/*
 * Tidies web addresses, hands addresses to the desktop to open, and registers this program for its
 * own schemes. openOutside() lets through only the schemes mayOpen() knows and passes the address
 * to a replaceable opener, by default xdg-open.
 */
#include "platform/core/Addresses.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QStandardPaths>

#include "platform/core/Files.h"
#include "platform/core/PlainText.h"
#include "platform/core/Settings.h"

namespace platform {
namespace {

// The one place where the opener is kept; setOpener() assigns through this reference.
std::function<bool(const QString&)>& opener() {
    static std::function<bool(const QString&)> opener_ = [](const QString& url) {
        return QProcess::startDetached("xdg-open", {url});
    };
    return opener_;
}

// Compares exactly, so the caller passes the scheme in lower case.
bool mayOpen(const QString& scheme) {
    static const QStringList open{"http", "https", "tel", "mailto"};
    return open.contains(scheme) || scheme == setting("sisterScheme");
}

} // namespace

QString webAddress(const QString& written) {
    const auto address = onOneLine(written).trimmed().replace("&amp;", "&");
    if (!address.startsWith("//")) return address;
    return (isEncrypted(setting("apiUrl")) ? "https:" : "http:") + address;
}

bool openOutside(const QString& url) {
    const auto colon = url.indexOf(':');
    // A colon in front is refused too, as the empty scheme would match an empty sisterScheme.
    if (colon <= 0 || !mayOpen(url.left(colon).toLower())) return false;
    // Not through QUrl, which takes the number 10086 for the host 0.0.39.102.
    return opener()(QUrl::toPercentEncoding(url, "!#$&'()*+,/:;=?@[]").replace("%25", "%"));
}

void setOpener(std::function<bool(const QString&)> open) { opener() = std::move(open); }

void registerSchemes(const QStringList& schemes) {
    const auto folder = QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation);
    const auto name = QCoreApplication::applicationName() + ".desktop";
    auto program = QCoreApplication::applicationFilePath();
    if (program.contains(' ')) program = '"' + program + '"'; // xdg-open takes no others
    QStringList types;
    for (const auto& scheme : schemes) types << "x-scheme-handler/" + scheme;
    // arg() fills only the numbered places, so %u stays for the desktop to put the address in.
    const auto entry = QString(
                           "[Desktop Entry]\n"
                           "Type=Application\n"
                           "Name=%1\n"
                           "Exec=%2 %u\n"
                           "MimeType=%3;\n"
                           "NoDisplay=true\n")
                           .arg(QCoreApplication::applicationName(), program, types.join(';'))
                           .toUtf8();
    QFile file(folder + "/" + name);
    // An unchanged entry was written by an earlier start, so neither the file nor the defaults are
    // touched.
    if (file.open(QIODevice::ReadOnly) && file.readAll() == entry) return;
    QDir().mkpath(folder);
    // xdg-mime refers to the entry by name, so it runs only once the file is in place.
    if (replaceFile(file.fileName(), entry))
        QProcess::startDetached("xdg-mime", QStringList{"default", name} + types);
}

} // namespace platform
