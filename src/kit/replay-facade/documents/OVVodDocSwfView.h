#pragma once

#include <span>

#include "kit/facade-base/DocPageView.h"
#include "kit/facade-base/OVDocument.h"

/// A recorded document, for who keeps its pages: a player only hands on the one that is shown.
using OVVodDocument = OVDocument;

/// Shows the SWF pages of a replay, with their steps and annotations.
class OVVodDocSwfView : public DocPageView {
public:
    using DocPageView::DocPageView;

    /// A new page without annotations, at its first step. With no bytes it is blank.
    void drawPage(const QByteArray& data, quint32 width, quint32 height,
                  const QString& animationsPath);
    /// The document's current page, if any, with the annotations that it has. It stays the
    /// document's, which so keeps those that follow. A null page is blank.
    void drawDocument(const OVVodDocument& document);
    void vodGoToAnimationStep(int step) { goToAnimationStep(step); }

    /// One annotation joins those of the page; several are all that the page has from now on.
    void vodDrawAnnos(std::span<const std::shared_ptr<OVAnnoBase>> annos);
    void drawSingleAnno(const std::shared_ptr<OVAnnoBase>& anno);

private:
    void openPage(std::shared_ptr<OVDocPage> page);
};
