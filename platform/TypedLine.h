#pragma once

#include <QString>
#include <QStringList>

namespace platform {

/// A cell that was copied from a table ends with a line break, which fields of one line take in but
/// don't show.
inline QString withoutLineBreak(QString line) {
    while (line.endsWith(u'\n') || line.endsWith(u'\r'))
        line.chop(1);
    return line;
}

/// A password has no line break anywhere: nobody would see it behind the dots.
inline QString asPassword(QString password) { return password.remove(u'\n').remove(u'\r'); }

/// What the answer to a question for a password may mean. Documents that were locked with a pasted
/// cell may have its line break in their password.
inline QStringList meantPasswords(const QString& answer) {
    const QString password = asPassword(answer);
    QStringList passwords{password, answer, password + '\n', password + "\r\n"};
    passwords.removeDuplicates();
    return passwords;
}

} // namespace platform
