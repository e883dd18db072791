#pragma once

#include <QByteArray>
#include <QSize>

namespace platform {

/// A frame of video in 4:2:0 (BT.601). Rows are packed; the two colour planes have
/// half the width and half the height, rounded down. Cheap to copy, also between threads.
struct PlanarPicture {
    QSize size;
    QByteArray luma;
    QByteArray chromaB;
    QByteArray chromaR;
    bool fullRange = false; // black is 0 and white 255, not 16 and 235

    QSize chromaSize() const { return {size.width() / 2, size.height() / 2}; }
    bool isWhole() const {
        const auto chroma = qsizetype(chromaSize().width()) * chromaSize().height();
        return !chromaSize().isEmpty() && luma.size() >= qsizetype(size.width()) * size.height() &&
               chromaB.size() >= chroma && chromaR.size() >= chroma;
    }
};

} // namespace platform
