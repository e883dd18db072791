#include "ui/text/NxCoreTextData.h"

void NxCoreTextData::setImageArray(std::vector<CoreTextImageData> images) {
    imageArray_ = std::move(images);
    fillImagePosition();
}

void NxCoreTextData::fillImagePosition() {
    auto image = imageArray_.begin();
    for (const auto& box : ctFrame_.boxes()) {
        if (image == imageArray_.end()) return;
        image++->imagePosition = box.rect;
    }
}
