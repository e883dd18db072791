#pragma once

#include <QtGlobal>
#include <memory>

struct OVAnnoBase;
struct OVDocPage;

/// Where the documents of a class are shown. A page stays shared, so its annotations are always the
/// present ones.
class OVDocDisplay {
public:
    /// Opens the page anew and plays the way to the step.
    virtual void drawPage(std::shared_ptr<OVDocPage> page, int step, quint32 docID) = 0;
    /// Draws the page anew at its present step, for when annotations have gone or been replaced.
    virtual void drawPage(std::shared_ptr<OVDocPage> page, quint32 docID) = 0;
    virtual void goToAnimationStep(int step) = 0;
    /// Draws an annotation that has just arrived, or grown.
    virtual void drawAnno(std::shared_ptr<const OVAnnoBase> anno,
                          std::shared_ptr<OVDocPage> onPage) = 0;
    virtual void clearPageAndAnno() = 0;

protected:
    ~OVDocDisplay() = default;
};
