#pragma once

#include "platform/view/pictures/ImageView.h"
#include "ui/text/NxCoreTextData.h"

/// Shows a laid-out text with its pictures, which come from the web. Lets touches through.
class CTDisplayView : public ui::View {
public:
    explicit CTDisplayView(const QRectF& frame = {});

    void setData(const NxCoreTextData& data);
    const NxCoreTextData& data() const { return data_; }

    QSizeF sizeThatFits(const QSizeF& available) const override;
    QString shownText() const override { return data_.content().text(); }

protected:
    bool draws() const override { return !data_.content().isEmpty(); }
    void draw(QPainter& painter) override;

private:
    void loadWebImage(size_t index);

    NxCoreTextData data_;
    std::vector<ui::ImageView*> images_; // one for each of the data
};
