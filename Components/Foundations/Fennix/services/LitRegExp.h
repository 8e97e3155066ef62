#pragma once

#include <QRegularExpression>

/// A regular expression that a user or a document supplied. An invalid one matches nothing. Texts
/// may have several lines.
class LitRegExp {
public:
    explicit LitRegExp(const QString& pattern, Qt::CaseSensitivity sensitivity = Qt::CaseSensitive)
        : m_expression(pattern, QRegularExpression::DotMatchesEverythingOption |
                                    (sensitivity == Qt::CaseSensitive
                                         ? QRegularExpression::NoPatternOption
                                         : QRegularExpression::CaseInsensitiveOption)) {}

    /// Anywhere in the text, unless the pattern is anchored.
    bool Matches(const QString& text) const {
        return m_expression.isValid() && m_expression.match(text).hasMatch();
    }

private:
    QRegularExpression m_expression;
};
