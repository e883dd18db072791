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

bool mayOpen(const QUrl& url) {
    static const QStringList open{"http", "https", "tel", "mailto"};
    const auto scheme = url.scheme().toLower();
    return url.isValid() &&
           (open.contains(scheme) || (!scheme.isEmpty() && scheme == setting("sisterScheme")));
}

} // namespace

Partners& Partners::shared() {
    static Partners partners = localPartners();
    return partners;
}

bool openOutside(const QString& text) {
    const QUrl url(text, QUrl::StrictMode);
    return mayOpen(url) && opener()(url.toString(QUrl::FullyEncoded));
}

void setOpener(std::function<bool(const QString&)> open) { opener() = std::move(open); }

} // namespace platform
