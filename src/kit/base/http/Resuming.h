#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class IHttpClient;

// What downloads need that go on where an earlier one has stopped.

/// "bytes 500-999/1000": the first byte that comes, and how many the whole file has. What the reply
/// doesn't say is -1.
struct ContentRange {
    int64_t first = -1;
    int64_t total = -1;
};

ContentRange contentRange(const IHttpClient& client);

/// A film, a recording or a picture never begins as a text: that comes from a busy server, or from
/// a network that wants its users to sign in first. True also while nothing tells them apart.
bool isText(std::string_view start);

/// A descriptor, or -1.
int openForAppending(const std::string& path);
/// Answers how much of the data the file has taken.
int64_t writeWhole(int file, std::string_view data);
