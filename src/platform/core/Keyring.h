#pragma once

#include <QByteArray>
#include <QString>
#include <functional>

namespace platform {

/// A store for secrets outside the application. It answers later, on the main thread, or never.
class Keyring {
public:
    enum class Answer { Found, NotFound, Away };
    using Read = std::function<void(Answer, const QByteArray& value)>;

    virtual ~Keyring() = default;
    virtual void read(const QString& key, Read done) = 0;
    virtual void write(const QString& key, const QByteArray& value,
                       std::function<void(bool written)> done) = 0;

    /// The desktop's secret service. One that doesn't run or is locked is away: it is never started
    /// and nobody is asked for a password.
    static Keyring& desktop();
};

} // namespace platform
