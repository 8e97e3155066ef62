/*
 * Takes one character off the front of a UTF-8 text, which must not be empty. A malformed or
 * cut-off sequence gives U+FFFD and uses up one byte, so loops over a text always end.
 */
#include "sgl/text/sglUtf8.h"

char32_t sgl::nextCharacter(std::string_view& text) {
    constexpr char32_t BROKEN = 0xFFFD;
    const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(text[i]); };

    const unsigned first = byte(0);
    const std::size_t length = first < 0x80             ? 1
                               : (first & 0xE0) == 0xC0 ? 2
                               : (first & 0xF0) == 0xE0 ? 3
                               : (first & 0xF8) == 0xF0 ? 4
                                                        : 0;
    // For C3 A9 the length is 2: 3 remains of the first byte, and 3 << 6 | 0x29 gives E9.
    char32_t character = length == 1 ? first : first & (0x7F >> length);
    bool sound = length > 0 && length <= text.size();
    for (std::size_t i = 1; sound && i < length; ++i) {
        sound = (byte(i) & 0xC0) == 0x80;
        character = character << 6 | (byte(i) & 0x3F);
    }
    text.remove_prefix(sound ? length : 1);
    return sound ? character : BROKEN;
}
