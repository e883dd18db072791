#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kit/conference/messages/Ids.h"

// What is drawn over a page. Colours have red in the low byte, then green, then blue.

enum AnnoKind : int {
    ANNO_POINTER = 1,
    ANNO_FREEPEN = 2,
    ANNO_CLEANER = 3,
    ANNO_TEXT = 4,
    ANNO_CIRCLE = 5,
    ANNO_RECT = 6,
    ANNO_LINE = 7,
    ANNO_LINE_EX = 8,
    ANNO_POINTER_EX = 9,
    ANNO_FREEPEN_EX = 16
};

struct AnnoPoint {
    int32_t x = 0;
    int32_t y = 0;

    bool operator==(const AnnoPoint&) const = default;
};

struct AnnoBox {
    int32_t left = 0;
    int32_t top = 0;
    int32_t right = 0;
    int32_t bottom = 0;

    bool operator==(const AnnoBox&) const = default;
};

/// The kind says which of the classes below an annotation is.
struct KtAnnoBase {
    virtual ~KtAnnoBase() = default;

    int64_t id = 0;
    AnnoKind kind;
    uint32_t docId = 0;
    uint32_t pageId = 0;
    UserId owner{}; // only its low 32 bits travel

protected:
    explicit KtAnnoBase(AnnoKind kind) : kind(kind) {}
    KtAnnoBase(const KtAnnoBase&) = default;
    KtAnnoBase& operator=(const KtAnnoBase&) = default;
};

struct KtAnnoPointer : KtAnnoBase {
    KtAnnoPointer() : KtAnnoBase(ANNO_POINTER) {}

    AnnoPoint point;
};

/// A page has one such pointer at most.
struct KtAnnoPointerEx : KtAnnoPointer {
    KtAnnoPointerEx() { kind = ANNO_POINTER_EX; }

    uint8_t pointerType = 0; // 0 a cross, else an arrow
};

struct KtAnnoFreepen : KtAnnoBase {
    KtAnnoFreepen() : KtAnnoBase(ANNO_FREEPEN) {}

    std::vector<AnnoPoint> points;
    uint32_t color = 0;
    uint8_t lineSize = 0;
    bool highlight = false;
};

enum StrokeStep : uint8_t { STROKE_COMPLETE, STROKE_START, STROKE_CONTINUE, STROKE_END };

/// A stroke that is seen while it is drawn. Whoever draws adds it point by point.
struct KtAnnoFreepenEx : KtAnnoFreepen {
    KtAnnoFreepenEx() { kind = ANNO_FREEPEN_EX; }

    StrokeStep stepType = STROKE_COMPLETE;
};

struct KtAnnoCleaner : KtAnnoBase {
    KtAnnoCleaner() : KtAnnoBase(ANNO_CLEANER) {}

    int64_t removedId = 0; // 0: all of the page
};

struct KtAnnoText : KtAnnoBase {
    KtAnnoText() : KtAnnoBase(ANNO_TEXT) {}

    uint32_t color = 0;
    uint8_t fontSize = 0;
    AnnoBox box; // its left and top place the text
    std::string text;
};

/// What circles, boxes and lines have in common.
struct KtAnnoShape : KtAnnoBase {
    AnnoBox box;
    uint32_t color = 0;
    uint8_t lineSize = 0;

protected:
    using KtAnnoBase::KtAnnoBase;
};

struct KtAnnoCircle : KtAnnoShape {
    KtAnnoCircle() : KtAnnoShape(ANNO_CIRCLE) {}
};

struct KtAnnoRect : KtAnnoShape {
    KtAnnoRect() : KtAnnoShape(ANNO_RECT) {}
};

/// From the box's left and top to its right and bottom.
struct KtAnnoLine : KtAnnoShape {
    KtAnnoLine() : KtAnnoShape(ANNO_LINE) {}
};

struct KtAnnoLineEx : KtAnnoLine {
    KtAnnoLineEx() { kind = ANNO_LINE_EX; }

    uint8_t lineType = 0; // 1 dashed, 2 with an arrow head, else solid
};

/// Calls with the annotation as its own class.
template <class Visitor>
decltype(auto) visitAnno(const KtAnnoBase& anno, Visitor&& visit) {
    switch (anno.kind) {
        case ANNO_POINTER:
            return visit(static_cast<const KtAnnoPointer&>(anno));
        case ANNO_FREEPEN:
            return visit(static_cast<const KtAnnoFreepen&>(anno));
        case ANNO_TEXT:
            return visit(static_cast<const KtAnnoText&>(anno));
        case ANNO_CIRCLE:
            return visit(static_cast<const KtAnnoCircle&>(anno));
        case ANNO_RECT:
            return visit(static_cast<const KtAnnoRect&>(anno));
        case ANNO_LINE:
            return visit(static_cast<const KtAnnoLine&>(anno));
        case ANNO_LINE_EX:
            return visit(static_cast<const KtAnnoLineEx&>(anno));
        case ANNO_POINTER_EX:
            return visit(static_cast<const KtAnnoPointerEx&>(anno));
        case ANNO_FREEPEN_EX:
            return visit(static_cast<const KtAnnoFreepenEx&>(anno));
        case ANNO_CLEANER:
            break;
    }
    return visit(static_cast<const KtAnnoCleaner&>(anno));
}

inline std::shared_ptr<KtAnnoBase> copyOf(const KtAnnoBase& anno) {
    return visitAnno(anno, []<class Anno>(const Anno& typed) -> std::shared_ptr<KtAnnoBase> {
        return std::make_shared<Anno>(typed);
    });
}
