// The characters of UTF-8 texts: reading and writing them, cutting between them, letter case and entities.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)

// False for the second and later bytes of a character.
constexpr bool StartsCharacter(char byte) { return (static_cast<unsigned char>(byte) & 0xC0) != 0x80; }

// Removes the first character from a text that is not empty and returns it. A byte that is not part of a valid
// character is removed alone, and gives nullopt.
std::optional<char32_t> TakeCharacter(std::string_view& text);
void AppendCharacter(std::string& text, char32_t character);

std::size_t CountCharacters(std::string_view text);
// Both return the start of the text, and never cut inside a character.
std::string_view FirstCharacters(std::string_view text, std::size_t count);
std::string_view FirstBytes(std::string_view text, std::size_t maxBytes);

std::string LowerCase(std::string_view text); // changes only A to Z

enum class Markup { Xml, Html }; // in HTML, "&nbsp;" becomes a blank
// Decodes XML's five named entities and valid numeric references ("&#65;", "&#x41;"); other text is unchanged.
std::string DecodeEntities(std::string_view text, Markup markup);
// The named entity for one of the five characters that have one; otherwise "".
std::string_view EntityFor(char32_t character);

#pragma GCC visibility pop
