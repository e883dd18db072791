#pragma once

#include "kit/base/core/Xml.h"
#include "kit/room/events/IVoteEvent.h"

class RoutineCore;

/// The present answer card: one quick question with numbered options. Only its publisher knows the
/// options, and so only he counts them.
class CAnswerCard {
public:
    bool Exists() const { return !m_currentCardCmdId.empty() && !m_currentCardId.empty(); }
    const std::string& GetCommandId() const { return m_currentCardCmdId; }
    /// False for what is about another card. Some peers name none, and mean this one.
    bool IsMeantBy(const std::string& commandId, const xml::Element* module) const;

    // Publish, PublishResult and Submit give the XML that tells the others.
    std::string Publish(CardType type, const std::vector<CardItem>& items, int timeout);
    std::string PublishResult(const std::vector<int>& correctItems) const;
    std::string Submit(UserId me, const std::vector<int>& chosenItems) const;

    // The On functions take the `module` element of another's XML and tell the routine's sink last.
    void OnCardPublishXml(const xml::Element* module, RoutineCore& routine);
    static void OnCardResultXml(const xml::Element* module, RoutineCore& routine);
    void OnCardSubmitXml(const xml::Element* module, UserId user, RoutineCore& routine);
    void OnCardEndCmd(RoutineCore& routine);

private:
    struct Option {
        CardItem item;
        uint32_t count = 0;
    };

    std::string m_currentCardCmdId;
    std::string m_currentCardId;
    CardType type_ = CARD_SINGLE;
    std::vector<Option> options_;
    uint32_t total_ = 0; // submissions
};
