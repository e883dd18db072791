/*
 * Checks that a script fetched at launch changes a setting only when its signature fits the
 * configured public key and it runs to its end. Each case resets the setting, serves a script with
 * a signature, launches the application and compares the setting afterwards.
 */
#include <gtest/gtest.h>

#include "platform/core/Settings.h"
#include "support/App.h"

namespace {

const QString publicKey = R"(-----BEGIN PUBLIC KEY-----
MFkwEwYHKoZIzj0CAQYIKoZIzj0DAQcDQgAEXLtvJhZRq2ps7pSEeGMZtvyXctOA
cEaX9y4vzcBTabAtOkXhkhhFsHCWOBPSzegYXgZreeFlv7RDBj3fFbqsEQ==
-----END PUBLIC KEY-----)";

// The script has to calculate 6 * 7, so a result that ends in 42 proves that it ran.
const QString script = "settings.storePage = `http://store/${6 * 7}`;";
// A signature covers the exact text of its script. Whoever edits a script here, even by a space,
// needs new signatures for it.
const QString signature =
    "MEQCIAhSpfQZT+vuFEIBPacxSv9+CJGLFUsWDIVSjpihnt7z"
    "AiBHcM7EtUpGEPbyWzTBol5ZsuegAkQG8Ir2xZCLL8ozCQ==";
const QString byAnotherKey =
    "MEUCIQCcSRdNr65oC/5/qbbaM1PMhAQIn/p0553Vcr+En8TH"
    "GQIgYzhlwGVJEukkaF+8rkAhz9hc0CbWv8TfJINLI7Tu6DE=";
// The setting is written before the throw, so "unchanged" means that a script that fails halfway
// leaves nothing behind.
const QString failing = script + " throw 1;";
const QString ofFailing =
    "MEUCIQDdhaFmcHEmYChm0p/VBdAE+DejMeC4nw1ccDn1GwzY"
    "/gIgETgXIProBeNmYP2F59yjp2HGYZYpUbGrOuo0FSRo2cU=";

TEST(Patch, RunsAtLaunchOnlyAsTheServiceSignedIt) {
    // The altered script turns 6 * 7 into 6 * 8 and would write a page that ends in 48 if it ran.
    const struct {
        const char* what;
        QString key, script, signature, result;
    } cases[] = {
        {"signed", publicKey, script, signature, "http://store/42"},
        {"altered", publicKey, QString(script).replace('7', '8'), signature, "unchanged"},
        {"signed by another", publicKey, script, byAnotherKey, "unchanged"},
        {"unsigned", publicKey, script, "", "unchanged"},
        {"no key to check with", "", script, signature, "unchanged"},
        {"fails halfway", publicKey, failing, ofFailing, "unchanged"},
    };
    App app;
    for (const auto& patch : cases) {
        // The first case leaves its result in the setting; without the reset the later ones would
        // find it there.
        platform::setSetting("storePage", "unchanged");
        platform::setSetting("patchPublicKey", patch.key);
        const QJsonObject answer{{"script", patch.script}, {"signature", patch.signature}};
        app.service().answer("/partner/patch", QJsonDocument(answer).toJson());
        app.launch().settle();
        EXPECT_EQ(platform::setting("storePage"), patch.result) << patch.what;
    }
    EXPECT_EQ(app.service().requests("/partner/patch").last()["key"], "sample");
}

} // namespace
