#pragma once

#include <memory>
#include <string>
#include <string_view>

/// What many hold and nobody changes, as the pages of a class.
using SharedBytes = std::shared_ptr<const std::string_view>;

inline SharedBytes share(std::string text) {
    struct Held {
        std::string text;
        std::string_view view = text;
    };
    const std::shared_ptr<Held> held(new Held{std::move(text)});
    return {held, &held->view};
}
