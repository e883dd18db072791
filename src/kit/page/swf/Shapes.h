#pragma once

#include "kit/page/swf/BitReader.h"
#include "kit/page/swf/Dictionary.h"

// Each function reads the body of a tag from behind the id, as far as it is sound. The version is
// the number in the tag's name, as in DefineShape3.
namespace page {

Character readShape(BitReader& in, int version, Dictionary& dictionary);
Font readFont(BitReader& in, int version, Dictionary& dictionary);
Character readText(BitReader& in, int version, Dictionary& dictionary);

} // namespace page
