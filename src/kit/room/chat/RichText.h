#pragma once

#include <string>
#include <string_view>

/// The rich text of a chat message as one SPAN with a style, whichever client wrote it.
std::string NormalizeRichText(std::string_view text);
