/*
 * Keeps the history of shared documents short enough to be replayed in order to whoever registers.
 * A broadcast is first reduced to a Subject, the entries it outdates are erased from entries_, and
 * then it is passed on to Recorder unless it does nothing but remove. claimOf names the document
 * or drawing a message is about, and ownerOf decides in whose name an annotation counts.
 */
#pragma once

#include "kit/room/doc/DocMessages.h"
#include "local-service/live/Recorder.h"

namespace local::live {

/// A client forgets its documents with its connection, so everybody gets all that is still open.
class Documents final : public Recorder {
public:
    using Recorder::Recorder;

    /// Whoever has opened a document may wipe what is drawn there.
    UserId ownerOf(const Member& from, const std::string& bytes) const override {
        // The subject has a kind of annotation for drawings and cleaners only, so commands and
        // documents keep the rule of the base class.
        const Subject subject = subjectOf(bytes);
        const bool isHis = beginnerOf(std::to_string(subject.document)) == from.user.userId;
        return subject.anno && isHis ? from.user.userId : Recorder::ownerOf(from, bytes);
    }

    void onRegister(const Member& member) override {
        for (const Entry& entry : entries_) replay(member, entry);
    }

    void onBroadcast(const Member& from, SendFlags flags, const std::string& bytes) override {
        const Subject subject = subjectOf(bytes);
        // A drawing outdates nothing, and there may be thousands.
        if (!subject.anno || subject.anno == ANNO_POINTER_EX || subject.wipesPage)
            std::erase_if(entries_, [&](const Entry& old) { return outdates(subject, old.bytes); });
        // Closing a document and wiping a page have done their work by what was erased above, so
        // they aren't recorded themselves.
        if (subject.command != PD_CMD_CLOSED && !subject.wipesPage)
            Recorder::onBroadcast(from, flags, bytes);
    }

    void onRequest(const Member& from, const std::string& bytes) override {
        if (read<pdu_file_handle>(bytes))
            answer(from, toBytes(pdu_file_handle{conference_.newFileHandles(1)}));
        if (const auto save = read<DocCommand>(bytes); save && save->code == PD_CMD_SERVER_SAVE)
            tellAll(DocCommand{PD_CMD_SERVER_SAVE_RESP, save->docId, 0, from.channel(session_)});
    }

private:
    /// What a message is about.
    struct Subject {
        uint32_t document = 0;
        DocCommandCode command{};
        std::optional<AnnoKind> anno{};
        uint32_t page = 0; // of an annotation
        // Set for a cleaner whose removedId is 0. Another removedId takes away a single drawing,
        // and such a cleaner is recorded like a drawing.
        bool wipesPage = false;
    };

    Claim claimOf(const std::string& bytes) const override {
        if (moduleTypeOf(bytes) == PDU_TYPE_PD_DOC) {
            const KtDocument document = decodeDocument(bytes);
            Claim claim{document.owner, std::to_string(document.id)};
            if (document.owner == UserId{}) claim.author.reset(); // some clients leave it out
            return claim;
        }
        // Turning a page is claimed against the document shown until now, not the one turned to:
        // going from document 3 to 5 gives "3", and "0" when no page has been turned yet.
        if (const auto command = read<DocCommand>(bytes))
            return {{}, std::to_string(turnsPage(*command) ? shownDocument() : command->docId)};
        const auto anno = decodeAnno(bytes);
        if (!anno) return {};
        const auto* cleaner = dynamic_cast<const KtAnnoCleaner*>(anno.get());
        // Drawing 7 in document 3 gives "3/7", and so does the cleaner that removes it. A cleaner
        // for the whole page has 0 here and gives just "3".
        const int64_t drawing = cleaner ? cleaner->removedId : anno->id;
        return {{},
                std::to_string(anno->docId) + (drawing == 0 ? "" : '/' + std::to_string(drawing))};
    }

    static bool turnsPage(const DocCommand& command) {
        return command.code == PD_CMD_ACTIVE || command.code == PD_CMD_ANISTEP;
    }

    /// Its page gives way to the one that is turned to.
    uint32_t shownDocument() const {
        // The first match will do, because an ACTIVE command erases the page turns before it when
        // it is recorded.
        for (const Entry& entry : entries_)
            if (const auto command = read<DocCommand>(entry.bytes); command && turnsPage(*command))
                return command->docId;
        return 0;
    }

    static Subject subjectOf(const std::string& bytes) {
        if (const auto command = read<DocCommand>(bytes)) return {command->docId, command->code};
        if (moduleTypeOf(bytes) == PDU_TYPE_PD_DOC) return {decodeDocument(bytes).id};
        const auto anno = decodeAnno(bytes);
        if (!anno) return {};
        const auto* cleaner = dynamic_cast<const KtAnnoCleaner*>(anno.get());
        return {anno->docId, {}, anno->kind, anno->pageId, cleaner && cleaner->removedId == 0};
    }

    static bool outdates(const Subject& news, const std::string& oldBytes) {
        // Closing takes everything about the document with it, drawings included.
        if (news.command == PD_CMD_CLOSED) return subjectOf(oldBytes).document == news.document;
        if (news.command == PD_CMD_ACTIVE) {
            const auto old = read<DocCommand>(oldBytes);
            // Only one page is shown at a time, so page turns in other documents go too.
            return old && turnsPage(*old);
        }
        if (news.anno == ANNO_POINTER_EX) return subjectOf(oldBytes).anno == ANNO_POINTER_EX;
        if (!news.wipesPage) return false;
        const Subject old = subjectOf(oldBytes);
        // Wiping page 2 of document 3 leaves the drawings on page 1 alone, and also the entry of
        // the document itself, which has no annotation kind.
        return old.anno && old.document == news.document && old.page == news.page;
    }
};

} // namespace local::live
