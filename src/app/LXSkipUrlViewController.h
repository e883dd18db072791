#pragma once

#include <QMap>
#include <QStringList>

class LXViewController;

/// Routes every link that the application meets outside a web page: its own ones open screens,
/// switch tabs or show a message, web addresses open in the web page, the sister application's in
/// the system.
class LXSkipUrlViewController {
public:
    static LXSkipUrlViewController& defualtSkip();

    /// Opens the link from a screen; without one only what needs no screen happens.
    void skipUrlWithUrl(const QString& url, LXViewController* viewController);

    /// What the "act" of the application's own links may say.
    static QStringList actions();

    /// "a=1&b=2" as a dictionary. Nothing is decoded, a later key replaces an earlier one.
    static QMap<QString, QString> parametersWithSeparator(const QString& separator,
                                                          const QString& delimiter,
                                                          const QString& url);
};
