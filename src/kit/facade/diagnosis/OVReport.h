#pragma once

#include <QJsonDocument>
#include <QJsonObject>
#include <QString>

/// Who took part in which class, and on what. It is made on the main thread.
struct OVReport {
    struct OVHardWare {
        QString device, cpu, mem;
    };
    struct OVOs {
        QString type, version, apilevel;
    };
    struct OVApp {
        QString name, version;
    };
    struct OVConf {
        QString id, name, siteid, sitename;
    };
    struct OVUser {
        QString id, name, role;
    };

    static OVReport current();
    QJsonObject toJson() const; // without what is absent

    QString timeStr;
    OVHardWare hardWare;
    OVOs os;
    OVApp app;
    OVConf conf;
    OVUser user;
};

/// An object or an array; a null document for any other text.
QJsonDocument dictionaryWithJsonString(const QString& text);
