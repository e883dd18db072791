#pragma once

#include <string>
#include <vector>

#include "kit/conference/messages/Ids.h"

/// One option of a question.
struct CVoteAnwser {
    bool correct = false;
    bool selected = false; // by me
    uint32_t total = 0;
    std::string id{};
    std::string content{};
    std::vector<UserId> users{}; // who chose it
};

struct CVoteQuestion {
    uint32_t score = 0;
    uint32_t total = 0;
    std::string id{};
    std::string subject{};
    std::string essayAnswer{}; // mine
    std::string type{};        // "single", "multi" or "text"
    std::vector<CVoteAnwser> options{};
    std::vector<UserId> users{}; // who answered it
};

/// A vote or a survey.
struct CVoteGroup {
    bool forceAnswer = false; // it can't be skipped
    bool published = false;
    bool resultPublished = false;
    bool finished = false;
    UserId owner{};
    std::string id{};
    std::string subject{};
    std::vector<CVoteQuestion> questions{};
    std::vector<UserId> users{}; // who submitted it
};

/// One answer of mine: an option that I chose, or the text for a question of the type "text".
struct CVoteResultItem {
    std::string questionId{};
    std::string optionId{};
    std::string essay{};
};
