#pragma once

#include <QString>
#include <map>
#include <memory>

#include "kit/facade-base/OVDocPage.h"

/// A document of a class, on air or recorded, with what was drawn on its pages.
struct OVDocument {
    quint32 docID = 0;
    QString docName{};
    int docType = 0;
    qint64 ownerID = 0;
    int currentPageIndex = 0; // among the pages
    bool savedOnServer = false;
    std::map<quint32, std::shared_ptr<OVDocPage>> pages{}; // by id
};
