#pragma once

#include <functional>

#include "kit/facade-base/OVDocument.h"
#include "kit/facade/documents/OVDocDisplay.h"
#include "platform/core/Clock.h"

/// Keeps the documents of a class with their annotations, and has the current page drawn.
class OVDocManager {
public:
    /// The view is asked for at each use; there may be none.
    explicit OVDocManager(std::function<OVDocDisplay*()> docView) : docView_(std::move(docView)) {}

    /// No document is kept before the first join that is ready. A later one drops them all, and
    /// those that are still open arrive again.
    void docJoinConfirm(bool ready);
    void docOpened(const std::shared_ptr<OVDocument>& document);
    void docClosed(quint32 docID);
    void goToDoc(quint32 docID, quint32 pageID, int step);
    void goToAnimation(int step); // of the page that is shown, which isn't opened anew
    void pageReady(quint32 docID, const OVDocPage& page);
    void receiveAnno(std::shared_ptr<OVAnnoBase> anno, quint32 docID, quint32 pageID);
    void removeAnno(qint64 annoID, quint32 docID, quint32 pageID); // 0: all

private:
    std::shared_ptr<OVDocPage> findPage(quint32 docID, quint32 pageID) const;
    OVDocDisplay* viewShowing(quint32 docID, quint32 pageID) const; // null for any other page
    void redrawPage();
    void clearWithoutDocuments();

    std::function<OVDocDisplay*()> docView_;
    bool hasJoined_ = false;
    std::map<quint32, std::shared_ptr<OVDocument>> documents_;
    quint32 currentDocID_ = 0;
    quint32 currentPageID_ = 0;
    int currentStep_ = 0;
    /// After a rejoin the old picture stays while its page and the annotations come in again.
    bool keepsPicture_ = false;
    platform::Timer redrawTimer_;
};
