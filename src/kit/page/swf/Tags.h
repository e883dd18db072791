/*
 * Gives names to the tag numbers that the reader acts on. readTag casts the number from the file
 * straight to Tag, so values without a name occur too and a switch over it needs a default.
 */
#pragma once

namespace page {

/// The tags of the SWF format that slides use.
enum class Tag {
    end = 0,
    showFrame = 1,
    defineShape = 2,
    placeObject = 4,
    removeObject = 5,
    defineBits = 6,
    defineButton = 7,
    jpegTables = 8,
    setBackgroundColor = 9,
    defineFont = 10,
    defineText = 11,
    defineBitsLossless = 20,
    defineBitsJpeg2 = 21,
    defineShape2 = 22,
    placeObject2 = 26,
    removeObject2 = 28,
    defineShape3 = 32,
    defineText2 = 33,
    defineButton2 = 34,
    defineBitsJpeg3 = 35,
    defineBitsLossless2 = 36,
    defineSprite = 39,
    defineFont2 = 48,
    placeObject3 = 70,
    defineFont3 = 75,
    defineShape4 = 83,
};

} // namespace page
