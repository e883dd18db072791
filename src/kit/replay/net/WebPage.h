#pragma once

#include <string>

/// Whether the file is what the network of a hotel or a campus sends in place of any other, until
/// its user has signed in there. No slide, sound or video begins as a page does, and what lies
/// beside them is XML.
bool isWebPage(const std::string& path);
