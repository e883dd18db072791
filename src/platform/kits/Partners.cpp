#include "platform/kits/Partners.h"

#include <QProcess>
#include <QStandardPaths>
#include <QUrl>

#include "platform/core/Settings.h"
#include "platform/kits/LocalPartners.h"

namespace platform {
namespace {

std::function<bool(const QString&)>& opener() {
    static std::function<bool(const QString&)> opener_ = [](const QString& url) {
        return QProcess::startDetached("xdg-open", {url});
    };
    return opener_;
}

bool mayOpen(const QString& scheme) {
    static const QStringList open{"http", "https", "tel", "mailto"};
    return open.contains(scheme) || scheme == setting("sisterScheme");
}

} // namespace

Partners& Partners::shared() {
    static Partners partners = localPartners();
    return partners;
}

bool openOutside(const QString& url) {
    const auto colon = url.indexOf(':');
    if (colon <= 0 || !mayOpen(url.left(colon).toLower())) return false;
    // Not through QUrl, which takes the number 10086 for the host 0.0.39.102.
    return opener()(QUrl::toPercentEncoding(url, "!#$&'()*+,/:;=?@[]").replace("%25", "%"));
}

void setOpener(std::function<bool(const QString&)> open) { opener() = std::move(open); }

} // namespace platform
