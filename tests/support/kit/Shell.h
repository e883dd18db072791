#pragma once

#include <cstdio>
#include <string>

/// What the shell command writes.
inline std::string outputOf(const std::string& command) {
    std::string output;
    FILE* pipe = popen(command.c_str(), "r");
    char block[4096];
    while (const size_t count = fread(block, 1, sizeof block, pipe)) output.append(block, count);
    pclose(pipe);
    return output;
}
