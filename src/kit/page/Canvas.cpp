#include "kit/page/Canvas.h"

#include <cmath>

namespace page {

Colour ColourTransform::map(Colour colour) const {
    const auto channel = [this](int index, uint8_t value) {
        // Nested factors may overflow to NaN. Unlike clamp, fmin and fmax make a number of that.
        const float mapped = std::fmin(std::fmax(value * multiply[index] + add[index], 0.f), 255.f);
        return static_cast<uint8_t>(std::lround(mapped));
    };
    return {channel(0, colour.red), channel(1, colour.green), channel(2, colour.blue),
            channel(3, colour.alpha)};
}

ColourTransform ColourTransform::operator*(const ColourTransform& inner) const {
    ColourTransform both;
    for (size_t i = 0; i < add.size(); ++i) {
        both.multiply[i] = multiply[i] * inner.multiply[i];
        both.add[i] = multiply[i] * inner.add[i] + add[i];
    }
    return both;
}

bool ColourTransform::onlyFades() const {
    return multiply[0] == 1 && multiply[1] == 1 && multiply[2] == 1 && multiply[3] <= 1 &&
           add == std::array<float, 4>{};
}

} // namespace page
