#pragma once

#include <string>

/// The user's home directory, or "/tmp".
const std::string& GetHomeDir();

/// A value of the optional "conf/setup.cfg" in the home directory or, when there is none, in
/// OV_RUN_HOME: sections in brackets, "key = value" lines, "#" for comments.
std::string SetupConfigGet(const std::string& section, const std::string& key,
                           const std::string& otherwise = {});
