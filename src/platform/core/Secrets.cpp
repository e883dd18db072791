#include "platform/core/Secrets.h"

#include <QUuid>
#include <map>

#include "platform/core/Clock.h"
#include "platform/core/Files.h"
#include "platform/core/Keyring.h"

namespace platform {
namespace {

constexpr auto afterFirstFrame = 100ms;
constexpr auto longestWait = 2s; // less than the launch animation

QString path() { return documentsFolder() + "/Secrets.plist"; }

/// Secrets that can't be written count for this run, or a full disk would make new ones each time.
QVariantMap unsaved;

/// What the file has counts first: while it couldn't be read, others may have been made.
QVariantMap withUnsaved(const QVariantMap& file) {
    auto all = unsaved;
    all.insert(file);
    return all;
}

QVariantMap readAll() { return withUnsaved(readPropertyList(path()).value_or(QVariantMap())); }

bool writeToFile(const QVariantMap& entries) {
    const auto file = readToChange(path());
    if (file) {
        auto all = withUnsaved(*file);
        all.insert(entries);
        if (writePropertyList(path(), all, Access::OwnerOnly)) {
            unsaved.clear();
            return true;
        }
    }
    unsaved.insert(entries);
    return false;
}

/// The entry that is true when the keyring has the key, and so need not be asked at each start.
QString inKeyring(const QString& key) { return key + " in keyring"; }

/// A secret that is kept in a keyring.
class Item : public Living {
public:
    Item(const QString& key, Keyring& keyring) : key_(key), keyring_(keyring) {
        const auto file = readAll();
        if (file.contains(key) && file[inKeyring(key)].toBool()) return;
        isUnknown_ = true;
        if (!file.contains(key)) wait_.once(longestWait, [this] { stopWaiting(); });
        after(this, afterFirstFrame, [this] { ask(); });
    }

    bool isAwaited() const { return wait_.isRunning(); }
    void afterWait(std::function<void()> function) { waiting_.push_back(std::move(function)); }

    void store(const QByteArray& value) {
        if (isUnknown_) return;
        keyring_.write(key_, value, [key = key_](bool written) {
            if (written) writeToFile({{inKeyring(key), true}});
        });
    }

private:
    void ask() {
        keyring_.read(key_, weakly(this, [this](Keyring::Answer answer, const QByteArray& value) {
                          take(answer, value);
                          stopWaiting();
                      }));
    }

    void take(Keyring::Answer answer, const QByteArray& value) {
        if (answer == Keyring::Answer::Away) return;
        isUnknown_ = false;
        const auto own = SecretStore::read(key_);
        if (answer == Keyring::Answer::Found) {
            writeToFile({{key_, own.value_or(value)}, {inKeyring(key_), true}});
        } else if (own) {
            store(*own);
        }
    }

    void stopWaiting() {
        wait_.stop();
        for (auto& function : std::exchange(waiting_, {}))
            SecretStore::whenReady(std::move(function));
    }

    QString key_;
    Keyring& keyring_;
    bool isUnknown_ = false; // what the keyring has; that is never replaced unseen
    Timer wait_;
    std::vector<std::function<void()>> waiting_;
};

std::map<QString, std::unique_ptr<Item>>& items() {
    static auto* all = new std::map<QString, std::unique_ptr<Item>>; // timers can't outlive Qt
    return *all;
}

} // namespace

void SecretStore::open(const QString& key, Keyring& keyring) {
    items()[key] = std::make_unique<Item>(key, keyring);
}

void SecretStore::whenReady(std::function<void()> function) {
    for (const auto& [key, item] : items()) {
        if (item->isAwaited()) return item->afterWait(std::move(function));
    }
    function();
}

std::optional<QByteArray> SecretStore::read(const QString& key) {
    const auto value = readAll().value(key);
    if (value.typeId() != QMetaType::QByteArray) return {};
    return value.toByteArray();
}

bool SecretStore::write(const QString& key, const QByteArray& value) {
    if (const auto item = items().find(key); item != items().end()) item->second->store(value);
    return writeToFile({{key, value}});
}

QString installationId() {
    const auto key = QStringLiteral("installation");
    if (const auto stored = SecretStore::read(key)) return QString::fromLatin1(*stored);
    auto made = QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    SecretStore::write(key, made.toLatin1());
    return made;
}

} // namespace platform
