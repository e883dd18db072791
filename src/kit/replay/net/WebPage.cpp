/*
 * Judges a file by its first 1024 bytes; an unreadable or blank one is no page.
 */
#include "kit/replay/net/WebPage.h"

#include <cstring>
#include <fstream>

bool isWebPage(const std::string& path) {
    std::string start(1024, '\0');
    std::ifstream file(path, std::ios::binary);
    file.read(start.data(), std::ssize(start));
    start.resize(file.gcount());
    const size_t mark = start.find_first_not_of(" \t\r\n\xEF\xBB\xBF");
    if (mark == start.npos || start[mark] != '<') return false;
    // XML begins with '<' as well, so it needs an html tag.
    return !path.ends_with(".xml") || strcasestr(start.c_str(), "<html");
}
