#pragma once

#include "api/client/DeviceIdentity.h"

/// The device, as some requests name it in their own fields.
struct DeviceFields {
    QString apptype = clientType;
    QString appchg = salesChannel;
    QString appver = applicationVersion();
    QString uuid = getUUID();
    QString sysver = systemVersion();
    QString sysdev = deviceModel();

    static void fields(auto&& field) {
        field("apptype", &DeviceFields::apptype);
        field("appchg", &DeviceFields::appchg);
        field("appver", &DeviceFields::appver);
        field("uuid", &DeviceFields::uuid);
        field("sysver", &DeviceFields::sysver);
        field("sysdev", &DeviceFields::sysdev);
    }
};

/// An account of another service, after the user signed in there.
struct LinkedAccountFields {
    QString opentoken;
    QString openexptime; // Unix seconds
    QString openid;
    QString opentype; // "qq" or "weibo"
    QString openuname;
    QString openpic;

    static void fields(auto&& field) {
        field("opentoken", &LinkedAccountFields::opentoken);
        field("openexptime", &LinkedAccountFields::openexptime);
        field("openid", &LinkedAccountFields::openid);
        field("opentype", &LinkedAccountFields::opentype);
        field("openuname", &LinkedAccountFields::openuname);
        field("openpic", &LinkedAccountFields::openpic);
    }
};
