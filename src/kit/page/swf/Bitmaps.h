#pragma once

#include "kit/page/swf/BitReader.h"
#include "kit/page/swf/Dictionary.h"

namespace page {

/// What a zlib stream holds, up to the limit or to where it is damaged.
std::string inflated(std::string_view stream, size_t limit);

// A picture's size, in pixels, is what it says itself; 0 when that can't be read.

size_t sizeOfJpeg(std::string_view bytes);
/// Of the bitmap in a tag's body, from behind its id.
size_t sizeOfJpegWithAlpha(BitReader in);
size_t sizeOfLossless(BitReader in);

// What can't be read, or is larger than allowed, gives a bitmap without pixels.

/// In front of the picture may stand a stream that holds only its tables.
Bitmap readJpeg(std::string_view bytes, Allowance& allowance);
/// readJpegWithAlpha and readLossless read a tag's body from behind the id of the bitmap.
Bitmap readJpegWithAlpha(BitReader& in, Allowance& allowance);
Bitmap readLossless(BitReader& in, bool withAlpha, Allowance& allowance);

} // namespace page
