#pragma once

#include <string_view>

#include "kit/page/Movie.h"

// A page is a SWF file, plain or compressed, or a JPEG picture. Pages come from other people:
// nothing in them is run, and reading them takes bounded time and memory.
namespace page {

/// A JPEG picture is known only by its JFIF header.
bool isPicture(std::string_view file);
/// 0 for what is no page.
int versionOf(std::string_view file);
/// None when the file's header is damaged.
std::optional<int> countBitmaps(std::string_view file);
/// As far as the file is sound. None when not even the page's size is.
std::unique_ptr<Movie> readPage(std::string_view file);

} // namespace page
