#pragma once

#include "kit/room/qa/CQaQuestion.h"

// What attendees in a browser, and the site, are told about a question.

std::string tagAudioXml(const CQaQuestion& question);
std::string highlightXml(const CQaQuestion& question);
std::string cancelHighlightXml(const CQaQuestion& question);
std::string answerDocument(const std::string& confId, const CQaQuestion& question,
                           const CQaAnswer& answer);
