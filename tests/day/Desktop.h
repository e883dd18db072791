#pragma once

#include <QImage>
#include <QMap>
#include <memory>
#include <optional>

#include "day/Program.h"

namespace day {

/// A student's computer: a virtual display with mouse and keyboard, a window manager, an input
/// method for English and Chinese where the machine has ibus, and an empty home. It has no sound
/// card and no session bus, and knows nothing of the user who runs the test.
class Desktop {
public:
    explicit Desktop(const QString& folder);
    ~Desktop();

    /// Its output goes to NAME.txt in the folder.
    std::unique_ptr<Program> start(const QString& name, const QStringList& command,
                                   const QMap<QString, QString>& variables = {}) const;
    void xdotool(const QStringList& arguments) const;
    bool hasInputMethod() const { return inputMethod_ != nullptr; }
    enum class Language { English, Chinese };
    void chooseLanguage(Language language);       // of what is typed from now on
    void closeWindow(unsigned long window) const; // as its close button would
    QImage picture() const;

private:
    struct Connection;

    void startInputMethod();

    QString folder_;
    QProcessEnvironment environment_;
    std::unique_ptr<Program> server_;
    std::unique_ptr<Connection> connection_;
    std::unique_ptr<Program> windowManager_;
    std::unique_ptr<Program> inputMethod_;
    std::optional<Language> language_;
};

} // namespace day
