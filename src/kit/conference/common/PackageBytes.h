#pragma once

#include <string>
#include <string_view>

#include "kit/base/core/CDataPackage.h"

/// The unread bytes of a package in one piece, valid while both live. Most packages are one piece
/// already, and then nothing is copied.
class PackageBytes {
public:
    explicit PackageBytes(const CDataPackage& package) {
        int pieces = 0;
        package.VisitUnread([&](std::string_view piece) {
            ++pieces;
            bytes_ = piece;
        });
        if (pieces > 1) bytes_ = joined_ = package.FlattenPackage();
    }
    PackageBytes(const PackageBytes&) = delete;

    operator std::string_view() const { return bytes_; }

private:
    std::string joined_;
    std::string_view bytes_;
};
