/*
 * Gives each replay test a record site, a held clock and a temporary folder of its own, with
 * helpers to load samples, alter their text and use files in that folder.
 */
#pragma once

#include <filesystem>

#include "kit/base/files/WholeFile.h"
#include "kit/replay/RecordSite.h"
#include "kit/replay/ReplayCore.h"
#include "support/kit/KitTest.h"

inline std::string sample(const std::string& path) {
    return readWholeFile(SAMPLE_RECORDS + path).value();
}

// Replaces the first match only; std::string throws if there is none.
inline std::string replaced(std::string text, const std::string& what, const std::string& with) {
    return text.replace(text.find(what), what.size(), with);
}

/// The kits on the held clock, with the site of the records and a folder to write to.
class ReplayTest : public KitTest {
protected:
    ReplayTest() {
        KitClock::hold();
        SetOfflinePlayEnv(false, 0, 0, 0, true);
        folder = std::filesystem::temp_directory_path() / "replay-test-XXXXXX";
        if (!mkdtemp(folder.data())) std::abort();
        folder += '/';
    }
    ~ReplayTest() override {
        // The player and the download go before their folder. The site is a member, so it outlives
        // this body.
        DestroyOfflinePlayer();
        DestroyRecordDownload(nullptr);
        std::filesystem::remove_all(folder);
    }

    std::string write(const std::string& name, const std::string& bytes) const {
        EXPECT_TRUE(writeWholeFile(folder + name, bytes));
        return folder + name;
    }
    std::string read(const std::string& name) const {
        return readWholeFile(folder + name).value_or("(missing)");
    }

    RecordSite site;
    std::string folder;
};
