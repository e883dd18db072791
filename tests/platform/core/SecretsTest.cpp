/*
 * Tests where secrets are kept: in a file of the installation and in a keyring that may be away,
 * slow or empty. SampleKeyring answers after a delay on the held clock, and start() plays one
 * start of the application, which makes a secret only if none is found. The tests chain such
 * starts, with or without a new installation between them, and compare which secret is used.
 */
#include "platform/core/Secrets.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "platform/core/Clock.h"
#include "platform/core/Files.h"
#include "platform/core/Keyring.h"
#include "support/NoFreeFiles.h"

using namespace platform;

namespace {

struct SampleKeyring : Keyring, Living {
    void read(const QString&, Read done) override {
        ++reads;
        after(this, delay, [this, done] {
            if (!runs) return done(Answer::Away, {});
            // A null item means that nothing was stored, which is a different answer from a
            // keyring that is away.
            done(item.isNull() ? Answer::NotFound : Answer::Found, item);
        });
    }
    void write(const QString&, const QByteArray& value, std::function<void(bool)> done) override {
        if (runs) item = value;
        after(this, delay, [this, done] { done(runs); });
    }

    bool runs = true;
    Clock::duration delay = 50ms;
    QByteArray item;
    int reads = 0;
};

class Secrets : public testing::Test {
protected:
    Secrets() {
        Clock::hold({});
        install();
    }
    ~Secrets() override { Clock::release(); }

    // emplace removes the previous temporary folder and makes a new one, so files are lost while
    // the keyring keeps its item.
    void install() { setHomeFolder(home_.emplace().path()); }

    /// The secret that a start of the application works with; where it finds none, it makes one.
    QByteArray start(const QByteArray& made) {
        QByteArray used;
        SecretStore::open("device", keyring);
        SecretStore::whenReady([&] {
            if (!SecretStore::read("device")) SecretStore::write("device", made);
            used = SecretStore::read("device").value_or("");
        });
        // The secret must be ready within 2 s, even if the keyring has not answered by then.
        Clock::advance(2s);
        EXPECT_FALSE(used.isEmpty()) << "the keyring held up the start";
        // Leaves time for late answers, which must not change the secret in use.
        Clock::advance(60s);
        EXPECT_EQ(SecretStore::read("device"), used);
        return used;
    }

    SampleKeyring keyring;

private:
    std::optional<QTemporaryDir> home_;
};

TEST_F(Secrets, OutliveTheInstallationAndStayWhenTheKeyringGoes) {
    EXPECT_EQ(start("first"), "first");
    install();
    EXPECT_EQ(start("second"), "first");
    keyring.runs = false;
    // The installation already has the secret, so this start does not ask the keyring.
    EXPECT_EQ(start("third"), "first");
    EXPECT_EQ(keyring.reads, 2); // once an installation
}

TEST_F(Secrets, GoIntoAKeyringThatComesLater) {
    keyring.runs = false;
    EXPECT_EQ(start("first"), "first");
    keyring.runs = true;
    EXPECT_EQ(start("second"), "first");
    EXPECT_EQ(keyring.item, "first");
}

TEST_F(Secrets, InUseNeitherGiveWayToNorReplaceWhatAKeyringTellsTooLate) {
    keyring.item = "earlier";
    // The answer comes after the 2 s of the start but within the 60 s that follow, when "first" is
    // already in use.
    keyring.delay = 10s;
    EXPECT_EQ(start("first"), "first");
    EXPECT_EQ(start("second"), "first");
    EXPECT_EQ(keyring.item, "earlier");
}

TEST_F(Secrets, TheInstallationKeepsItsIdentifierAlsoWhileItCannotBeSaved) {
    const auto file = documentsFolder() + "/Secrets.plist";
    // A folder in the place of the file makes saving fail; the identifier then has to come from
    // memory.
    QDir().mkdir(file);
    const auto id = installationId();
    EXPECT_EQ(id.size(), 36);
    EXPECT_EQ(installationId(), id);

    QDir().rmdir(file);
    EXPECT_TRUE(SecretStore::write("other", "secret"));
    EXPECT_EQ(installationId(), id);
    EXPECT_FALSE(QFile::permissions(file) & (QFile::ReadGroup | QFile::ReadOther));
}

TEST_F(Secrets, TheInstallationKeepsItsIdentifierAlsoWhenItCouldNotBeReadForAWhile) {
    const auto id = installationId();
    {
        const NoFreeFiles none;
        // Asked for while no file can be opened. A replacement made now must not overwrite the
        // saved one when the next secret is written.
        installationId();
    }
    EXPECT_TRUE(SecretStore::write("other", "secret"));
    EXPECT_EQ(installationId(), id);
}

} // namespace
