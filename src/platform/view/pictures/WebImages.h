#pragma once

#include <QSize>
#include <QString>
#include <functional>

#include "platform/view/pictures/Image.h"

namespace ui {

/// Pictures from the web, kept in memory and on disk by their address.
class WebImages {
public:
    static WebImages& shared();

    /// Answers later, or at once when the picture is in memory. 0 when nothing is left to cancel.
    /// The picture is kept with no more pixels than it takes to fill that many (empty: all).
    quint64 load(const QString& url, std::function<void(const Image&)> done,
                 std::function<void(double fraction)> progress = {}, QSize fills = {});
    void cancel(quint64 load);
    void forget(const QString& url); // the next load asks the web again
    /// Forgets a picture that has another address now, or has changed at the same one. It stands in
    /// for the next, in memory, until the web has answered.
    void renew(const QString& former, const QString& url);
    Image inMemory(const QString& url) const; // maybe with fewer pixels than are wanted

private:
    struct Private;
    WebImages();
    ~WebImages();
    std::unique_ptr<Private> private_;
};

} // namespace ui
