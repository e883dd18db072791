#pragma once

#include <span>

#include "kit/facade-base/DocPageView.h"

/// Shows the SWF pages of a replay, with their steps and annotations.
class OVVodDocSwfView : public DocPageView {
public:
    using DocPageView::DocPageView;

    /// A new page without annotations, at its first step. With no bytes the picture stays.
    void drawPage(const QByteArray& data, quint32 width, quint32 height,
                  const QString& animationsPath);
    void vodGoToAnimationStep(int step) { goToAnimationStep(step); }

    /// One annotation joins those of the page; several are all that the page has from now on.
    void vodDrawAnnos(std::span<const std::shared_ptr<OVAnnoBase>> annos);
    void drawSingleAnno(const std::shared_ptr<OVAnnoBase>& anno);
};
