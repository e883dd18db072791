#pragma once

#include <QByteArray>
#include <QJsonValue>
#include <QString>
#include <functional>
#include <memory>
#include <optional>

/// Plain GET requests to the replay site. Each ends in its own block, later on the main thread, and
/// with nothing when it failed; without an address that is at once.
///
/// What may not stand in an address is escaped, and what is escaped already stays. Addresses hold
/// passwords and are never logged.
class VodRequireNet {
public:
    template <class Result>
    using Block = std::function<void(const std::optional<Result>&)>;

    static VodRequireNet& shareNet();

    quint64 requireUrlImageData(const QString& url, Block<QByteArray> block);
    quint64 requireUrl(const QString& url, Block<QString> block); // UTF-8
    void requireUrlJson(const QString& url, Block<QJsonValue> block);
    void requestCancel(quint64 request); // which never answers
    void requestCancel();                // nothing that was asked for until now answers

private:
    // Shared with the answers, which also come when the requester is gone.
    std::shared_ptr<int> cancels_ = std::make_shared<int>(0);
};
