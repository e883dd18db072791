#pragma once

#include "local-service/http/Service.h"

namespace local {

// Web pages that the application shows, and links that open them there.

QByteArray webPage(const QString& title, const QString& body);
QString actionLink(const QString& action); // with its parameters: "good_topic&id=101"
QString pageLink(const QString& path);
QJsonObject consultation();                                    // a link with its name
QString pictureLink(const QString& kind, const QString& text); // a drawn one, see Pictures.h
QString avatarLink(const QString& name); // the picture of a student or a teacher

} // namespace local
