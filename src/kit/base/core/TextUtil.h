#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

std::string hexText(std::string_view bytes);  // in small letters
std::string MD5Bytes(std::string_view bytes); // 16 of them
std::string MD5Hex(std::string_view bytes);
std::string Base64Encode(std::string_view bytes);
/// Skips leading blanks and tabs; the first character outside the alphabet ends the text.
std::string Base64Decode(std::string_view text);

/// As forms do it: a blank becomes "+".
std::string UrlEncode(std::string_view bytes);
/// For a value in an address: all but letters, digits, "-._~" and what is to be kept becomes %XX.
std::string percentEncode(std::string_view bytes, std::string_view keep = {});

/// The longest start of the text that has at most that many bytes and splits no character.
std::string_view cutUtf8(std::string_view text, size_t limit);

/// For an attribute value or a text in XML that is put together by hand.
std::string xmlEscape(std::string_view text);
/// The text as a CDATA section, or as several where it holds the end of one.
std::string xmlCData(std::string_view text);

std::string_view trimBlanks(std::string_view text, std::string_view blanks = " \t");
bool equalWithoutCase(std::string_view a, std::string_view b);
bool startsWithoutCase(std::string_view text, std::string_view start);
/// Takes the first line off the text, and gives it without its LF or CR LF.
std::string_view takeLine(std::string_view& text);
/// The decimal number with which the text starts, or 0.
int64_t leadingNumber(std::string_view text);
uint64_t leadingUnsigned(std::string_view text);

/// Where the pattern occurs last, whatever the case of its letters; npos when it doesn't.
size_t FindLastNoCase(std::string_view text, std::string_view pattern);

/// What stands in the next quotes at or behind the position, of whichever kind they are.
std::optional<std::string_view> quotedText(std::string_view text, size_t from);

// Two plain searches for the small XML answers of the services.

/// Finds the next element with the tag at or behind the position, which moves behind it. Gives the
/// whole element, or its content: then the opening tag is taken to have no attributes. An empty
/// element is always given whole.
int GetXmlElementText(std::string_view xml, size_t& position, std::string_view tag,
                      std::string& text, bool whole);

/// Finds the value of an attribute. Its name must stand behind a blank.
int GetXmlValue(std::string_view text, std::string_view name, std::string& value);

// The first element with the tag, whole, and the value of an attribute; empty when it isn't there.
std::string xmlElement(std::string_view xml, std::string_view tag);
std::string xmlAttribute(std::string_view element, std::string_view name);
