#pragma once

#include "local-service/http/Service.h"

namespace local {

/// What people write about something, and what others reply. Requests name the thing by "ftype" and
/// "fid".
class Comments {
public:
    /// `first` are the comments that a thing has before anybody writes.
    using First = std::function<QJsonArray(const Request&)>;
    explicit Comments(First first) : first_(std::move(first)) {}

    const QJsonArray& list(const Request& request) { return thread(request); }
    QJsonObject add(const QJsonObject& user, const Request& request);

private:
    QJsonArray& thread(const Request& request);
    QJsonObject complete(QJsonObject comment, const Request& request, const QString& pid = "0",
                         const QString& spid = "0");

    First first_;
    QHash<QString, QJsonArray> threads_;
    int lastId_ = 5000;
};

} // namespace local
