#pragma once

#include "api/client/DeviceIdentity.h"
#include "api/client/Mapper.h"

/// The device, as some requests name it in their own fields.
struct DeviceFields {
    QString apptype = clientType;
    QString appchg = salesChannel;
    QString appver = applicationVersion();
    QString uuid = getUUID();
    QString sysver = systemVersion();
    QString sysdev = deviceModel();

    static void fields(auto& m, auto&& field) {
        field(NAMED(apptype, appchg, appver, uuid, sysver, sysdev));
    }
};

/// An account of another service, after the user signed in there.
struct LinkedAccountFields {
    QString opentoken{};
    QString openexptime{}; // Unix seconds
    QString openid{};
    QString opentype{}; // "qq" or "weibo"
    QString openuname{};
    QString openpic{};

    static void fields(auto& m, auto&& field) {
        field(NAMED(opentoken, openexptime, openid, opentype, openuname, openpic));
    }
};
