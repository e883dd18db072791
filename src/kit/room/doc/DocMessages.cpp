/*
 * Turns documents and annotations into bytes and back. Each walk lists the fields once in their
 * order on the wire and serves both directions, as the WireIo either reads or writes them.
 * recordOf joins a model with its walk for the functions that handle module records. A change in
 * the order of the fields therefore changes the format for sending and receiving alike.
 */
#include "kit/room/doc/DocMessages.h"

#include <algorithm>

#include "kit/room/module/ModuleBytes.h"

namespace {

void walk(KtPage& page, WireIo& io) {
    // Each page inside a document has a header of its own.
    pdu_base header{.type = PDU_TYPE_PD_PAGE};
    uint32_t reserved = 0;
    io(header, reserved, page.name, reserved, page.bitCount, page.width, page.height, page.id,
       page.extraText, counted<uint32_t>(page.fullText), counted<uint32_t>(page.titleText),
       page.comment, counted<uint32_t>(page.animationConfig), page.step);
}

void walk(KtDocument& document, WireIo& io) {
    // The id travels twice. When reading, the first one ends up in this local and the second one
    // counts.
    uint32_t firstId = document.id;
    auto count = countOf<int16_t>(document.pages);
    io(firstId, document.type, count, document.name, document.owner, document.id,
       document.savedOnServer);
    // Stops at the first failure, so a count larger than the bytes allow adds no endless row of
    // empty pages.
    for (size_t i = 0; i < count.size && io.IsGood(); ++i) {
        walk(io.IsReading() ? document.pages.emplace_back() : document.pages[i], io);
        // A page that was cut short is taken out again, so only whole ones remain.
        if (io.IsReading() && !io.IsGood()) document.pages.pop_back();
    }
}

void walkHead(KtAnnoBase& anno, WireIo& io) {
    io(anno.id, anno.docId, anno.pageId, as<uint32_t>(anno.owner));
}

// Has no owner on the wire and a different order than walkHead, with the removed id right after
// its own.
void walk(KtAnnoCleaner& anno, WireIo& io) { io(anno.id, anno.removedId, anno.docId, anno.pageId); }

void walk(KtAnnoPointer& anno, WireIo& io) {
    walkHead(anno, io);
    io(anno.point);
}

void walk(KtAnnoPointerEx& anno, WireIo& io) {
    walk(static_cast<KtAnnoPointer&>(anno), io);
    io(anno.pointerType);
}

void walk(KtAnnoFreepen& anno, WireIo& io) {
    constexpr uint32_t rgb = 0xFFFFFF;
    constexpr uint32_t normalStroke = 0x1000000;
    // The bit above the colour marks a normal stroke: red is sent as 0x010000FF, and as 0x000000FF
    // when highlighted.
    uint32_t color = (anno.color & rgb) | (anno.highlight ? 0 : normalStroke);
    walkHead(anno, io);
    io(color, anno.lineSize, counted<uint32_t>(anno.points));
    // Writing must leave the annotation as it is, since recordOf passes in constant ones.
    if (!io.IsReading()) return;
    anno.color = color & rgb;
    anno.highlight = color <= rgb;
}

void walk(KtAnnoFreepenEx& anno, WireIo& io) {
    walk(static_cast<KtAnnoFreepen&>(anno), io);
    io(anno.stepType);
}

void walk(KtAnnoText& anno, WireIo& io) {
    walkHead(anno, io);
    io(anno.color, anno.fontSize, anno.box, anno.text);
}

void walk(KtAnnoShape& anno, WireIo& io) {
    walkHead(anno, io);
    io(anno.box, anno.color, anno.lineSize);
}

void walk(KtAnnoLineEx& anno, WireIo& io) {
    walk(static_cast<KtAnnoShape&>(anno), io);
    io(anno.lineType);
}

template <class Model>
WireRecord recordOf(const Model& model) {
    // One record type serves both directions, hence the cast; walk changes the model only when
    // reading.
    return {const_cast<Model*>(&model),
            [](void* self, WireIo& io) { walk(*static_cast<Model*>(self), io); }};
}

/// The message types of the annotations below count up from this one.
constexpr uint16_t firstAnnoType = 0x0801;
// The place in this list makes the type on the wire, from 0x0801 for the cleaner to 0x080A for the
// last. Reordering it, or inserting before the end, breaks the understanding with other clients.
constexpr AnnoKind kindsByType[] = {ANNO_CLEANER,    ANNO_POINTER,   ANNO_FREEPEN, ANNO_TEXT,
                                    ANNO_CIRCLE,     ANNO_RECT,      ANNO_LINE,    ANNO_LINE_EX,
                                    ANNO_POINTER_EX, ANNO_FREEPEN_EX};

uint16_t typeOf(AnnoKind kind) {
    return firstAnnoType + (std::ranges::find(kindsByType, kind) - kindsByType);
}

template <class Anno>
bool decodeAs(std::string_view bytes, std::shared_ptr<KtAnnoBase>& decoded) {
    Anno anno;
    // A new annotation knows its kind from its constructor, which gives the type to compare with.
    if (moduleTypeOf(bytes) != typeOf(anno.kind)) return false;
    decodeModuleRecord(bytes, recordOf(anno));
    decoded = std::make_shared<Anno>(std::move(anno));
    return true;
}

template <class... Annos>
std::shared_ptr<KtAnnoBase> decodeOneOf(std::string_view bytes) {
    // Stays null when no class fits; the fold below ends at the first that does.
    std::shared_ptr<KtAnnoBase> decoded;
    (decodeAs<Annos>(bytes, decoded) || ...);
    return decoded;
}

} // namespace

std::optional<std::string> encodeDocument(const KtDocument& document) {
    return encodeModuleRecord(PDU_TYPE_PD_DOC, recordOf(document));
}

KtDocument decodeDocument(std::string_view bytes) {
    KtDocument document;
    decodeModuleRecord(bytes, recordOf(document));
    return document;
}

std::optional<std::string> encodeAnno(const KtAnnoBase& anno) {
    return visitAnno(anno, [](const auto& typed) {
        return encodeModuleRecord(typeOf(typed.kind), recordOf(typed));
    });
}

std::shared_ptr<KtAnnoBase> decodeAnno(std::string_view bytes) {
    return decodeOneOf<KtAnnoFreepenEx, KtAnnoPointerEx, KtAnnoCleaner, KtAnnoFreepen, KtAnnoText,
                       KtAnnoCircle, KtAnnoRect, KtAnnoLine, KtAnnoLineEx>(bytes);
}
