#pragma once

#include <span>

#include "kit/base/core/Xml.h"
#include "kit/room/vote/CVoteGroup.h"

/// Who writes a document, in which class.
struct VoteAuthor {
    uint64_t siteId = 0;
    std::string confId;
    UserId id{};
    std::string name;
};

/// One top-level element for each group.
std::string EncodeVoteXml(const VoteAuthor& author, std::span<const CVoteGroup> groups);
std::string EncodeSubmitXml(const VoteAuthor& author, const CVoteGroup& group);
std::string EncodeResultXml(const VoteAuthor& author, const CVoteGroup& group);

/// Without their ids, groups and questions get new ones when they are stored.
std::vector<CVoteGroup> DecodeVoteXml(std::string_view text, bool keepIds);

/// The answers in a command of the type "submit".
std::vector<CVoteResultItem> ReadAnswers(const xml::Element* command);
void MergeMyAnswers(CVoteGroup& group, const std::vector<CVoteResultItem>& answers, UserId me);
/// Counts a command of the type "submit", unless its user has submitted before.
void MergeSubmission(CVoteGroup& group, const xml::Element* command, UserId user);
/// Takes over the totals that a command names for the group's questions and options.
void MergeTotals(CVoteGroup& group, const xml::Element* command);
