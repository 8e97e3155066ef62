/*
 * Checks that a letter of another script gives the command of the Latin key in its place: 0x0427
 * at place 53 becomes X. With an unknown place, or on the key of a digit, it stays 0x0427, as
 * accented Latin letters and Escape do anywhere.
 */
#include "platform/KeyNames.h"

#include <QKeyEvent>

#include <gtest/gtest.h>

TEST(KeyNames, CommandsAreOnTheSameKeysInEveryScript) {
    constexpr quint32 KEY_X = 53, KEY_2 = 11; // their places on a keyboard
    const struct {
        int m_key;
        quint32 m_place;
        int m_command;
    } cases[] = {{Qt::Key_X, KEY_X, Qt::Key_X},
                 {0x0427, KEY_X, Qt::Key_X}, // Cyrillic
                 {0x03a7, KEY_X, Qt::Key_X}, // Greek
                 {0x0621, KEY_X, Qt::Key_X}, // Arabic
                 {0x0427, 0, 0x0427},
                 {0x0427, KEY_2, 0x0427},
                 {0x0160, KEY_X, 0x0160}, // Latin with an accent
                 {Qt::Key_Escape, KEY_X, Qt::Key_Escape}};
    for (const auto& [key, place, command] : cases)
        EXPECT_EQ(platform::commandKey(QKeyEvent(QEvent::KeyPress, key, {}, place, 0, 0)), command)
            << key << " at " << place;
}
