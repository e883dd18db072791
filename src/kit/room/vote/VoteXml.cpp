/*
 * Turns vote groups into XML and back, and folds incoming answers into a group that is already
 * held. The three encoders share one frame: a declaration, a module element with the author's
 * data, and a command element that addQuestions or addMyAnswer fills. Decoding walks down the same
 * tree, from module to command to question to item, and drops questions and options whose id
 * repeats. The merge functions look records up by id and change the group in place, so they pass
 * over whatever the group doesn't hold yet. User lists take each user once, so their sizes can
 * serve as totals.
 */
#include "kit/room/vote/VoteXml.h"

#include <algorithm>

namespace {

const char* spelt(bool flag) { return flag ? "true" : "false"; }

// Tells whether the user was new, which MergeSubmission uses to count a submission only once.
bool addOnce(std::vector<UserId>& users, UserId user) {
    if (std::ranges::find(users, user) != users.end()) return false;
    users.push_back(user);
    return true;
}

/// A question or an option.
template <class Record>
Record* findById(std::vector<Record>& records, const std::string& id) {
    // The result points into the vector, so it holds only until the vector grows or is reordered.
    const auto record = std::ranges::find(records, id, &Record::id);
    return record == records.end() ? nullptr : &*record;
}

// An empty id never counts as taken. When ids are dropped on reading, all questions have an empty
// one, and those after the first would otherwise be lost as duplicates.
template <class Record>
bool isTaken(std::vector<Record>& records, const std::string& id) {
    return !id.empty() && findById(records, id);
}

xml::Element& addModule(TiXmlDocument& document, const VoteAuthor& author, bool withName = false) {
    xml::Element& module = xml::add(document, "module",
                                    {{"name", "vote"},
                                     {"siteid", author.siteId},
                                     {"confid", author.confId},
                                     {"userid", toNumber(author.id)},
                                     {"live", "true"}});
    if (withName) xml::set(module, {"username", author.name});
    xml::set(module, {"ver", "2"});
    return module;
}

void addSubject(xml::Element& parent, const std::string& subject) {
    xml::addCData(xml::add(parent, "subject"), subject);
}

/// The places of the correct options, counted from 1, like "1,3".
std::string correctPositions(const CVoteQuestion& question) {
    std::string positions;
    // Options marked wrong, right, right give "2,3"; with no correct option the string stays
    // empty.
    for (size_t i = 0; i < question.options.size(); ++i)
        if (question.options[i].correct)
            positions += (positions.empty() ? "" : ",") + std::to_string(i + 1);
    return positions;
}

// Serves both the vote and its result; only the result carries totals. Those are the sizes of the
// user lists, not the total fields that decoding and MergeTotals fill.
void addQuestions(xml::Element& command, const CVoteGroup& group, bool withTotals) {
    addSubject(command, group.subject);
    for (const CVoteQuestion& question : group.questions) {
        xml::Element& element =
            xml::add(command, "question", {{"id", question.id}, {"type", question.type}});
        if (withTotals) xml::set(element, {"total", question.users.size()});
        xml::set(element, {"score", question.score});
        xml::set(element, {"answer", correctPositions(question)});
        addSubject(element, question.subject);

        for (const CVoteAnwser& option : question.options) {
            xml::Element& item = xml::add(element, "item", {{"id", option.id}});
            if (withTotals) xml::set(item, {"total", option.users.size()});
            xml::set(item, {"correct", spelt(option.correct)});
            xml::addCData(item, option.content);
        }
    }
}

void addMyAnswer(xml::Element& command, const CVoteQuestion& question) {
    // The question element is made only once there is something to put into it, so an unanswered
    // question leaves no trace in the command.
    const auto addQuestion = [&]() -> xml::Element& {
        return xml::add(command, "question", {{"id", question.id}, {"score", question.score}});
    };
    if (question.type == "text" && !question.essayAnswer.empty())
        return xml::addCData(xml::add(addQuestion(), "item", {{"idx", "0"}}), question.essayAnswer);
    if (question.type != "single" && question.type != "multi") return;
    if (std::ranges::none_of(question.options, &CVoteAnwser::selected)) return;

    xml::Element& element = addQuestion();
    // Here idx counts from 0, unlike the answer attribute: the second option gets idx 1, while
    // correctPositions calls it 2.
    for (size_t i = 0; i < question.options.size(); ++i)
        if (question.options[i].selected)
            xml::add(element, "item", {{"id", question.options[i].id}, {"idx", i}});
}

// The total and the users are read independently of each other, so an item may state a total
// without listing its users.
CVoteAnwser readOption(const xml::Element* item) {
    CVoteAnwser option{.correct = xml::attribute(item, "correct") == "true",
                       .total = xml::number<uint32_t>(item, "total"),
                       .id = xml::attribute(item, "id"),
                       .content = xml::text(item)};
    for (const xml::Element* user : xml::children(item, "user"))
        addOnce(option.users, UserId{xml::number<uint64_t>(user, "id")});
    return option;
}

CVoteQuestion readQuestion(const xml::Element* element, bool keepIds) {
    CVoteQuestion question{.score = xml::number<uint32_t>(element, "score"),
                           .total = xml::number<uint32_t>(element, "total"),
                           .id = keepIds ? xml::attribute(element, "id") : "",
                           .subject = xml::childText(element, "subject"),
                           .type = xml::attribute(element, "type")};
    for (const xml::Element* item : xml::children(element, "item")) {
        CVoteAnwser option = readOption(item);
        // Items without text are dropped, as are those with a taken id. This comes before the
        // users are gathered, so a dropped item adds nobody to the question. Option ids are kept
        // even when keepIds is false.
        if (!item->GetText() || isTaken(question.options, option.id)) continue;
        // Users 5 and 7 on one option and 7 and 9 on another make three users of the question,
        // since 7 counts once.
        for (const UserId user : option.users) addOnce(question.users, user);
        question.options.push_back(std::move(option));
    }
    return question;
}

// An answer is forced only if skip is present and isn't "true": skip="false" forces it, while a
// missing attribute leaves it optional. The encoders write the same inversion.
CVoteGroup readGroup(const xml::Element* command, bool keepIds) {
    CVoteGroup group{
        .forceAnswer = command->Attribute("skip") && xml::attribute(command, "skip") != "true",
        .id = keepIds ? xml::attribute(command, "id") : "",
        .subject = xml::childText(command, "subject")};
    for (const xml::Element* element : xml::children(command, "question")) {
        CVoteQuestion question = readQuestion(element, keepIds);
        // A repeated question is dropped whole, before its users can reach the group.
        if (isTaken(group.questions, question.id)) continue;
        for (const UserId user : question.users) addOnce(group.users, user);
        group.questions.push_back(std::move(question));
    }
    return group;
}

/// Calls with every question and option that the command names, and with its element.
void visitNamed(CVoteGroup& group, const xml::Element* command, const auto& visit) {
    for (const xml::Element* element : xml::children(command, "question")) {
        CVoteQuestion* question = findById(group.questions, xml::attribute(element, "id"));
        // An unknown question takes its items with it, because option ids are looked up only
        // within their own question.
        if (!question) continue;
        // The visitor gets a question here and an option below, so it must be generic and use only
        // members that both have, such as users and total.
        visit(*question, element);
        for (const xml::Element* item : xml::children(element, "item"))
            if (CVoteAnwser* option = findById(question->options, xml::attribute(item, "id")))
                visit(*option, item);
    }
}

} // namespace

std::string EncodeVoteXml(const VoteAuthor& author, std::span<const CVoteGroup> groups) {
    TiXmlDocument document;
    xml::addDeclaration(document);
    // Several groups give a document with several roots, which DecodeVoteXml reads back one by
    // one. Without groups only the declaration is printed.
    for (const CVoteGroup& group : groups) {
        xml::Element& command = xml::add(addModule(document, author), "command",
                                         {{"version", "2"},
                                          {"id", group.id},
                                          {"type", "question"},
                                          {"skip", spelt(!group.forceAnswer)},
                                          {"timestamp", ""}});
        addQuestions(command, group, false);
    }
    return xml::print(document);
}

// The command holds just the answered questions, and may therefore be empty. This is the one
// document whose module also names the user.
std::string EncodeSubmitXml(const VoteAuthor& author, const CVoteGroup& group) {
    TiXmlDocument document;
    xml::addDeclaration(document);
    xml::Element& command =
        xml::add(addModule(document, author, true), "command",
                 {{"id", group.id}, {"type", "submit"}, {"userid", toNumber(author.id)}});
    for (const CVoteQuestion& question : group.questions) addMyAnswer(command, question);
    return xml::print(document);
}

// DecodeVoteXml doesn't read this document back, as it takes no commands of the type "publish";
// its totals are for MergeTotals.
std::string EncodeResultXml(const VoteAuthor& author, const CVoteGroup& group) {
    TiXmlDocument document;
    xml::addDeclaration(document);
    xml::Element& command = xml::add(addModule(document, author), "command",
                                     {{"id", group.id},
                                      {"type", "publish"},
                                      {"skip", spelt(!group.forceAnswer)},
                                      {"total", group.users.size()},
                                      {"timestamp", ""}});
    addQuestions(command, group, true);
    return xml::print(document);
}

std::vector<CVoteGroup> DecodeVoteXml(std::string_view text, bool keepIds) {
    std::vector<CVoteGroup> groups;
    for (const auto& module : xml::parseAll(text)) {
        const std::string name = xml::attribute(module.get(), "name");
        // Surveys are read like votes, although the encoders here write only the name "vote".
        if (module->ValueStr() != "module" || (name != "vote" && name != "survey")) continue;
        for (const xml::Element* command : xml::children(module.get(), "command")) {
            const std::string type = xml::attribute(command, "type");
            if (type == "question" || type == "simple")
                groups.push_back(readGroup(command, keepIds));
        }
    }
    return groups;
}

// Gives one flat entry for each item, so two chosen options of a question become two entries with
// the same question id. The item of a text answer is written without an id; MergeMyAnswers doesn't
// look at the option id there.
std::vector<CVoteResultItem> ReadAnswers(const xml::Element* command) {
    std::vector<CVoteResultItem> answers;
    for (const xml::Element* question : xml::children(command, "question"))
        for (const xml::Element* item : xml::children(question, "item"))
            answers.push_back(
                {xml::attribute(question, "id"), xml::attribute(item, "id"), xml::text(item)});
    return answers;
}

void MergeMyAnswers(CVoteGroup& group, const std::vector<CVoteResultItem>& answers, UserId me) {
    // The total is taken from the list instead of being raised, so merging the same answer twice
    // changes nothing.
    const auto count = [me](auto& record) {
        addOnce(record.users, me);
        record.total = record.users.size();
    };
    for (const CVoteResultItem& answer : answers) {
        CVoteQuestion* question = findById(group.questions, answer.questionId);
        if (!question) continue;
        if (question->type == "text") {
            question->essayAnswer = answer.essay;
        } else {
            CVoteAnwser* option = findById(question->options, answer.optionId);
            // Skips the counting below as well: an answer with an unknown option leaves the
            // question and the group untouched.
            if (!option) continue;
            option->selected = true;
            count(*option);
        }
        count(*question);
        addOnce(group.users, me);
    }
}

void MergeSubmission(CVoteGroup& group, const xml::Element* command, UserId user) {
    // The group's user list is the record of who has submitted, so this must come before any
    // counting. A second submission changes neither users nor totals, and the zero user is
    // refused.
    if (user == UserId{} || !addOnce(group.users, user)) return;
    visitNamed(group, command,
               [user](auto& record, const xml::Element*) { addOnce(record.users, user); });
    MergeTotals(group, command);
}

void MergeTotals(CVoteGroup& group, const xml::Element* command) {
    visitNamed(group, command, [](auto& record, const xml::Element* element) {
        // The present total is the default, so an element without the attribute leaves it as it
        // was.
        record.total = xml::number(element, "total", record.total);
    });
}
