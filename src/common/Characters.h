#pragma once

// Kinds of 8-bit characters in the plain locale, whatever the locale of the process.

inline bool IsSpace(char character) {
    return character == ' ' || (character >= '\t' && character <= '\r');
}
inline bool IsDigit(char character) {
    return character >= '0' && character <= '9';
}
// Printable and not a blank.
inline bool IsGraphic(char character) {
    return character > ' ' && character < 127;
}
inline bool IsControl(char character) {
    return (character >= 0 && character < ' ') || character == 127;
}
inline bool IsUpper(char character) {
    return character >= 'A' && character <= 'Z';
}
inline char ToLower(char character) {
    return IsUpper(character) ? char(character + ('a' - 'A')) : character;
}
inline char ToUpper(char character) {
    return character >= 'a' && character <= 'z' ? char(character - ('a' - 'A')) : character;
}
inline bool IsLetter(char character) {
    return IsUpper(ToUpper(character));
}
