/*
 * Fits pictures into a budget of pixels: share lowers the size limit for one picture until all fit
 * together, and takePicture then answers each one's reduction, or 0 to refuse it.
 */
#include "kit/page/swf/Dictionary.h"

namespace page {
namespace {

constexpr int mostReduced = 8; // that libjpeg knows
constexpr size_t smallestPhoto = 10'000;

// 4,000,000 pixels with a limit of 500,000 give 4, as 2 still leaves 1,000,000.
size_t reductionFor(size_t pixels, size_t limit) {
    size_t reduction = 1;
    while (reduction < mostReduced && pixels / (reduction * reduction) > limit) reduction *= 2;
    return reduction;
}

} // namespace

void Allowance::share(std::span<const size_t> pictures) {
    for (;; largestPicture_ /= 2) {
        size_t sum = 0;
        for (const size_t pixels : pictures) {
            const size_t reduction = reductionFor(pixels, largestPicture_);
            sum += pixels / (reduction * reduction);
        }
        if (sum <= keptPixels_ || largestPicture_ < smallestPhoto) return;
    }
}

int Allowance::takePicture(size_t width, size_t height) {
    const size_t pixels = width * height;
    // Reading costs the full size, keeping only the reduced one.
    if (pixels == 0 || !take(readPixels_, pixels)) return 0;
    const size_t reduction = reductionFor(pixels, std::min(largestPicture_, keptPixels_));
    const auto reduced = [&](size_t side) { return (side + reduction - 1) / reduction; };
    return take(keptPixels_, reduced(width) * reduced(height)) ? int(reduction) : 0;
}

} // namespace page
