#pragma once

#include <cstdio>
#include <string>

/// A path as the shell takes it, whatever the folders are called.
inline std::string quoted(std::string path) {
    for (size_t at = 0; (at = path.find('\'', at)) != std::string::npos; at += 4)
        path.replace(at, 1, "'\\''");
    return '\'' + path + '\'';
}

/// What the shell command writes.
inline std::string outputOf(const std::string& command) {
    std::string output;
    FILE* pipe = popen(command.c_str(), "r");
    char block[4096];
    while (const size_t count = fread(block, 1, sizeof block, pipe)) output.append(block, count);
    pclose(pipe);
    return output;
}
