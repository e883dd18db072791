#pragma once

#include <QMap>
#include <QString>
#include <memory>

#include "app/LXViewController.h"

/// Routes every link that the application meets outside a web page: its own ones open screens,
/// switch tabs or show a message, web addresses open in the web page, the sister application's in
/// the system.
class LXSkipUrlViewController {
public:
    static LXSkipUrlViewController& defualtSkip();

    /// Opens the link from a screen; without one only what needs no screen happens.
    void skipUrlWithUrl(const QString& url, LXViewController* viewController);

    /// "a=1&b=2" as a dictionary. Nothing is decoded, a later key replaces an earlier one.
    static QMap<QString, QString> parameters(const QString& separator, const QString& delimiter,
                                             const QString& text);

private:
    using Parameters = QMap<QString, QString>;
    struct Action;
    static const QHash<QString, Action>& actions();

    void openApplicationLink(const QString& url);
    void openScreen(const Action& action, const Parameters& parameters);
    void openPage(const QString& address, bool hidesTabBar);
    void signIn();
    void call(const QString& number);

    std::weak_ptr<LXViewController> source_;
};
