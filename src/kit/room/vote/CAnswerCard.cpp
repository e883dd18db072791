/*
 * Writes and reads the XML of the answer card and keeps what belongs to the present one. The
 * publisher's side runs from Publish, which makes the ids and the options, through
 * OnCardSubmitXml, which counts, to PublishResult, which sends the counts. On the other side
 * OnCardPublishXml takes over the two ids, and Submit names them in the answer. Both ids are set
 * and cleared together with the card, and IsMeantBy compares them with those of an incoming
 * message.
 */
#include "kit/room/vote/CAnswerCard.h"

#include <algorithm>

#include "kit/room/module/Texts.h"
#include "kit/room/routine/RoutineCore.h"

namespace {

const char* nameOf(CardType type) { return type == CARD_SINGLE ? "single" : "multi"; }

CardType typeOf(const xml::Element* question) {
    // A type other than "single" is read as multi.
    return xml::attribute(question, "type") == "single" ? CARD_SINGLE : CARD_MULTI;
}

const xml::Element* questionOf(const xml::Element* module) {
    return xml::child(xml::child(module, "command"), "question");
}

bool isAmong(const CardItem& item, const std::vector<int>& ids) {
    return std::ranges::find(ids, static_cast<int>(item.id)) != ids.end();
}

} // namespace

std::string CAnswerCard::Publish(CardType type, const std::vector<CardItem>& items, int timeout) {
    *this = {};
    // Two new ids for each card let IsMeantBy tell a late answer to the card before from one to
    // this card. The reset above has put the counts back to zero.
    m_currentCardCmdId = NewUuid();
    m_currentCardId = NewUuid();
    type_ = type;

    TiXmlDocument document;
    xml::Element& module = xml::add(document, "module", {{"name", "vote"}, {"ver", "3"}});
    xml::Element& command =
        xml::add(module, "command",
                 {{"id", m_currentCardCmdId}, {"type", "publish_card"}, {"timestamp", timeout}});
    xml::Element& question =
        xml::add(command, "question", {{"id", m_currentCardId}, {"type", nameOf(type)}});
    for (const CardItem& item : items) {
        options_.push_back({item});
        xml::addText(xml::add(question, "item", {{"id", item.id}}), item.text);
    }
    return xml::print(document);
}

std::string CAnswerCard::PublishResult(const std::vector<int>& correctItems) const {
    TiXmlDocument document;
    xml::Element& module = xml::add(document, "module", {{"name", "vote"}, {"ver", "3"}});
    xml::Element& command =
        xml::add(module, "command", {{"id", m_currentCardCmdId}, {"type", "publish_cardresult"}});
    xml::Element& question = xml::add(
        command, "question", {{"id", m_currentCardId}, {"type", nameOf(type_)}, {"total", total_}});
    // With counts of 3 and 1 for the options 1 and 2, and correctItems {2}, option 1 goes out with
    // total 3 and "false", option 2 with total 1 and "true".
    for (const auto& [item, count] : options_) {
        const char* correct = isAmong(item, correctItems) ? "true" : "false";
        xml::addText(
            xml::add(question, "item", {{"id", item.id}, {"total", count}, {"correct", correct}}),
            item.text);
    }
    return xml::print(document);
}

std::string CAnswerCard::Submit(UserId me, const std::vector<int>& chosenItems) const {
    TiXmlDocument document;
    xml::Element& module =
        xml::add(document, "module", {{"name", "vote"}, {"userid", toNumber(me)}, {"ver", "3"}});
    xml::Element& command =
        xml::add(module, "command",
                 {{"id", m_currentCardCmdId}, {"type", "submit_card"}, {"userid", toNumber(me)}});
    xml::Element& question = xml::add(command, "question", {{"id", m_currentCardId}});
    for (const int id : chosenItems) xml::add(question, "item", {{"id", id}});
    return xml::print(document);
}

// An id that either side lacks agrees with everything, so only two different ids refuse. The id in
// the XML goes before commandId: with "A" in the XML, "B" as commandId and "A" as mine, the
// message is meant for this card.
bool CAnswerCard::IsMeantBy(const std::string& commandId, const xml::Element* module) const {
    const auto agree = [](const std::string& named, const std::string& mine) {
        return named.empty() || mine.empty() || named == mine;
    };
    const std::string named = xml::attribute(xml::child(module, "command"), "id");
    return agree(named.empty() ? commandId : named, m_currentCardCmdId) &&
           agree(xml::attribute(questionOf(module), "id"), m_currentCardId);
}

// Without a question the present card stays as it is. The options go to the sink only and not into
// options_, so there is nothing to count on this side.
void CAnswerCard::OnCardPublishXml(const xml::Element* module, RoutineCore& routine) {
    const xml::Element* question = questionOf(module);
    if (!question) return;
    const xml::Element* command = xml::child(module, "command");
    m_currentCardCmdId = xml::attribute(command, "id");
    m_currentCardId = xml::attribute(question, "id");

    std::vector<CardItem> items;
    for (const xml::Element* item : xml::children(question, "item"))
        items.push_back({xml::number<uint32_t>(item, "id"), xml::text(item)});
    routine.Sink<IVoteEvent>()->OnCardPublish(typeOf(question), items,
                                              xml::number(command, "timestamp"));
}

// The results carry no option ids, so the sink can match them to the options only by their order
// in the XML. It needs nothing of the present card.
void CAnswerCard::OnCardResultXml(const xml::Element* module, RoutineCore& routine) {
    const xml::Element* question = questionOf(module);
    if (!question) return;
    std::vector<CardItemResult> results;
    for (const xml::Element* item : xml::children(question, "item"))
        results.push_back(
            {xml::number<uint32_t>(item, "total"), xml::attribute(item, "correct") == "true"});
    routine.Sink<IVoteEvent>()->OnCardResultPublish(
        typeOf(question), xml::number<uint32_t>(question, "total"), results);
}

void CAnswerCard::OnCardSubmitXml(const xml::Element* module, UserId user, RoutineCore& routine) {
    const xml::Element* question = questionOf(module);
    if (!question) return;
    std::vector<int> chosen;
    for (const xml::Element* item : xml::children(question, "item"))
        chosen.push_back(xml::number(item, "id"));
    // One submission counts once here, however many options it chooses. Choosing 1 and 3 raises
    // total_ by one and the count of each of the two by one; an id given twice still adds one.
    ++total_;
    for (Option& option : options_) option.count += isAmong(option.item, chosen);
    routine.Sink<IVoteEvent>()->OnCardSubmit(user, chosen);
}

// The card is cleared before the sink hears of it, so a new card that the sink publishes from
// within OnCardEnd isn't wiped.
void CAnswerCard::OnCardEndCmd(RoutineCore& routine) {
    *this = {};
    routine.Sink<IVoteEvent>()->OnCardEnd();
}
