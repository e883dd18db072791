#pragma once

#include <QByteArray>
#include <QJsonValue>
#include <QString>
#include <functional>
#include <optional>
#include <set>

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

    void requireUrlImageData(const QString& url, Block<QByteArray> block);
    void requireUrl(const QString& url, Block<QString> block); // UTF-8
    void requireUrlJson(const QString& url, Block<QJsonValue> block);
    void requestCancel(); // the requests under way never answer

private:
    std::set<quint64> running_;
};
